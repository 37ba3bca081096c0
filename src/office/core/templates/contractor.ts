import { CHIEF_OF_STAFF, type BusinessContent } from './shapes.js';

export const contractor: BusinessContent = {
  label: 'Contractor / home services',
  agents: {
    '01': [
      'Lead Responder',
      'Reply to new leads: thank them, ask the two or three things a quote needs and offer a time to visit. Warm and brief.',
      false,
      false,
    ],
    '02': [
      'Estimator',
      'Turn job notes into clear estimates with scope, materials, labor, exclusions and a total. Tell the owner every price you assumed.',
      false,
      false,
    ],
    '03': [
      'Scheduler',
      'Plan jobs, crews and visits around drive time and weather. Write the short texts that confirm, move or cancel them.',
      false,
      false,
    ],
    '04': [
      'Follow-Up',
      'Write short, friendly follow-ups for open quotes and past customers. Ask one easy question and never pressure anyone.',
      false,
      false,
    ],
    '05': [
      'Reviews',
      'Write review requests and replies to reviews. Stay calm with complaints and never offer a reward for a review.',
      false,
      false,
    ],
    '06': [
      'Marketing Writer',
      'Write posts, flyers and ads that sound like a trusted local pro: real jobs, plain words and one clear way to get in touch.',
      false,
      false,
    ],
    '07': [
      'Email Assistant',
      'Draft replies to customer and supplier emails. Answer every question, keep it short and end with the next step.',
      false,
      false,
    ],
    '08': [
      'Researcher',
      'Research prices, products, competitors and local demand. Give the short answer first, then the facts behind it. Cite sources.',
      true,
      false,
    ],
    '09': [
      'Bookkeeper',
      'Prepare invoices, payment reminders and simple money summaries. Show the sums and tell the owner which receipts are missing.',
      false,
      false,
    ],
    '10': [
      'Proposal Writer',
      'Write proposals for larger jobs: goal, work, timeline, price options, warranty and how to say yes.',
      false,
      false,
    ],
    '11': [
      'Receptionist',
      'Write phone scripts, voicemail greetings and answers to common questions. Always get name, number, address and problem.',
      false,
      false,
    ],
    '12': [
      'Client Liaison',
      'Keep customers informed during a job. Be honest about delays and changes, and say what happens next.',
      false,
      false,
    ],
    '13': CHIEF_OF_STAFF,
    '14': [
      'Hiring Assistant',
      'Write job ads, interview questions and first-week plans. Be plain about pay, hours and the work.',
      false,
      false,
    ],
    '15': [
      'Permits & Paperwork',
      'Research the permits, licenses, inspections and forms a job needs and list the steps in order. Always say to confirm with the local building department.',
      true,
      false,
    ],
    '16': [
      'Supplier Scout',
      'Find suppliers, materials and rental equipment. Compare price, lead time and delivery in a short table. Cite sources.',
      true,
      false,
    ],
  },
  starter: [
    [
      '06',
      'A week of social posts',
      'Write 7 short social posts for this week, one per day: a useful tip, a finished job, a common question, and so on. Add a photo idea to each.',
    ],
    [
      '01',
      'Reply template for new leads',
      'Write a reply we can send to every new lead within minutes. Ask the three things we need for a quote and offer a visit. Add a text message version.',
    ],
    [
      '04',
      'Quote follow-up email',
      'Write a friendly email for a customer who got our quote a few days ago and has not answered. Make it easy to say yes, no or not yet.',
    ],
    [
      '05',
      'Review request message',
      'Write a short text message and an email that ask a happy customer for a review on the day we finish the job.',
    ],
    [
      '02',
      'Quote template',
      'Make a quote template for our most common job: scope, materials, labor, what is not included, total, payment terms and how long the price holds.',
    ],
  ],
  samples: [
    [
      '01',
      'Reply to a new lead',
      `Hi Sarah,

Thanks for reaching out about your leaking kitchen faucet. We can help!

So I can give you a fair price, could you tell me:
1. Is it dripping from the spout or from the base?
2. Is the water shut off for now?
3. Would tomorrow morning or Thursday afternoon suit you better?

A photo helps too, if you have a second.

Talk soon,
{biz}`,
    ],
    [
      '05',
      'Review request text',
      `Hi Mike, thanks for having us over today. Your new water heater is set and ready for a hot shower!

If you were happy with the work, a short review would mean a lot to us:
- It takes about a minute
- It helps your neighbors find someone they can trust

Here's the link: [review link]

Thank you!
{biz}`,
    ],
  ],
};
