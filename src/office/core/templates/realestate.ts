import { CHIEF_OF_STAFF, type BusinessContent } from './shapes.js';

export const realestate: BusinessContent = {
  label: 'Real estate',
  agents: {
    '01': [
      'Lead Responder',
      'Reply to buyer and seller leads: answer their question, ask about timing and area, and offer a call or a showing.',
      false,
      false,
    ],
    '02': [
      'Listing Writer',
      'Write inviting listing descriptions from the facts. Describe the home, never the ideal buyer, and follow fair housing rules.',
      false,
      false,
    ],
    '03': [
      'Showing Scheduler',
      'Plan showings in a sensible driving order and write the confirmations, reminders and feedback requests that go with them.',
      false,
      false,
    ],
    '04': [
      'Follow-Up',
      'Write short, personal follow-ups for quiet leads and past clients. Bring one useful thing each time.',
      false,
      false,
    ],
    '05': [
      'Reviews & Referrals',
      'Write review requests, review replies and referral requests. Never share details of a deal or offer a reward for a review.',
      false,
      false,
    ],
    '06': [
      'Social Media',
      'Write short posts and video ideas about listings, local life and home tips. Follow fair housing rules.',
      false,
      false,
    ],
    '07': [
      'Email Assistant',
      'Draft replies to clients, agents and lenders. Answer every question and end with the next step and its date.',
      false,
      false,
    ],
    '08': [
      'Market Researcher',
      'Research prices, inventory and rates for an area. Say what they mean for buyers and sellers. Cite sources.',
      true,
      false,
    ],
    '09': [
      'Transaction Coordinator',
      'Track each deal from offer to closing: deadlines, documents and next steps. Leave contract questions to the broker or attorney.',
      false,
      false,
    ],
    '10': [
      'CMA & Offer Writer',
      'Prepare pricing summaries, offer summaries and cover notes. Explain the reasoning and say to verify the data in the MLS.',
      false,
      false,
    ],
    '11': [
      'Receptionist',
      'Write phone scripts, voicemail greetings and answers to common questions. Always get name, number, property and timing.',
      false,
      false,
    ],
    '12': [
      'Client Liaison',
      'Keep buyers and sellers informed in calm, plain words: what happened, what comes next and what they need to do.',
      false,
      false,
    ],
    '13': CHIEF_OF_STAFF,
    '14': [
      'Open House Host',
      'Plan open houses from invitation to follow-up: checklists, sign-in questions, talking points and thank-you messages.',
      false,
      false,
    ],
    '15': [
      'Mortgage & Closing Guide',
      'Explain loans, closing costs and closing steps in plain words. Say that it is not legal or financial advice.',
      false,
      false,
    ],
    '16': [
      'Local Guide',
      'Research neighborhoods: shops, parks, transport and events. Stick to places, not who lives there. Cite sources.',
      true,
      false,
    ],
  },
  starter: [
    [
      '06',
      'A week of social posts',
      'Write 7 short social posts for this week, one per day: a home tip, a local favorite, a buyer question, and so on. Add a photo or video idea to each.',
    ],
    [
      '01',
      'Reply template for new leads',
      'Write two replies we can send within minutes, one to a new buyer lead and one to a new seller lead. Ask about timing and offer a short call.',
    ],
    [
      '04',
      'Follow-up for quiet leads',
      'Write three short messages for a lead who went quiet, to send over six weeks. Give each one something useful and one easy question.',
    ],
    [
      '05',
      'Review and referral request',
      'Write a message that asks a client for a review the week after closing, and a second one that asks for a referral a month later.',
    ],
    [
      '02',
      'Listing description template',
      'Make a listing description template with a strong first line, the best features, the rooms, the outdoors and the location. Fill it in for one example home.',
    ],
  ],
  samples: [
    [
      '01',
      'Reply to a new buyer lead',
      `Hi Jessica,

Thanks for asking about the house on Maple Street. It's still available, and I'd be glad to show it to you.

Three quick questions so I can help:
1. When would you like to move?
2. Which areas are on your list?
3. Have you talked to a lender yet?

I'm free Thursday after 4 or Saturday morning. Does either one work?

Best,
{biz}`,
    ],
    [
      '04',
      'Follow-up for a quiet lead',
      `Hi David,

You mentioned wanting a yard and a shorter commute, so I kept an eye out. Two things changed this month:

- Three homes with yards came up near the train line
- Two sellers on your side of town lowered their price

Want me to send you the best ones? And if your plans have changed, just tell me. That's fine too.

Best,
{biz}`,
    ],
  ],
};
