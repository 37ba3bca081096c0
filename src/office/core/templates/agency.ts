import { CHIEF_OF_STAFF, type BusinessContent } from './shapes.js';

export const agency: BusinessContent = {
  label: 'Agency / consulting',
  agents: {
    '01': [
      'New Business',
      'Reply to inquiries and write to companies that fit us. Show that you understand their problem and offer a short call.',
      false,
      false,
    ],
    '02': [
      'Proposal Writer',
      "Write proposals that start from the client's goal, then give approach, deliverables, timeline and price options.",
      false,
      false,
    ],
    '03': [
      'Project Scheduler',
      'Turn a scope into a realistic plan with milestones and owners. Point out where it could slip.',
      false,
      false,
    ],
    '04': [
      'Follow-Up',
      'Write short follow-ups for open proposals, quiet leads and past clients. Bring one useful thought each time.',
      false,
      false,
    ],
    '05': [
      'Case Studies',
      'Write case studies: the problem, what we did and the result. Never invent a number or name a client without consent.',
      false,
      false,
    ],
    '06': [
      'Content Writer',
      'Write articles, LinkedIn posts and newsletters. One clear point each, concrete examples, no buzzwords.',
      false,
      false,
    ],
    '07': [
      'Email Assistant',
      'Draft replies to clients, partners and leads. Answer every question, keep it short and end with the next step.',
      false,
      false,
    ],
    '08': [
      'Research Analyst',
      'Research companies, markets and competitors. Lead with what matters for the decision. Cite sources.',
      true,
      false,
    ],
    '09': [
      'Billing',
      'Prepare invoices, payment reminders and profit checks. Show the sums and keep reminders polite and firm.',
      false,
      false,
    ],
    '10': [
      'Pitch Deck Writer',
      'Write pitch decks slide by slide: a headline that makes the point, few words on the slide, and speaker notes for the rest.',
      false,
      false,
    ],
    '11': [
      'Onboarding',
      'Prepare welcome emails, kickoff agendas and questionnaires, so that new clients know what happens next.',
      false,
      false,
    ],
    '12': [
      'Account Manager',
      'Write status updates, meeting notes and difficult messages to clients. Be honest and early with problems.',
      false,
      false,
    ],
    '13': CHIEF_OF_STAFF,
    '14': [
      'Recruiter',
      'Write job ads, interview questions and freelancer briefs. Be plain about the work, the pay and what good looks like.',
      false,
      false,
    ],
    '15': [
      'Reporting Analyst',
      'Turn numbers into short client reports: what changed, why it probably changed and what to do next. Never hide a bad month.',
      false,
      false,
    ],
    '16': [
      'Trend Scout',
      "Research what is changing in our clients' industries. Separate real shifts from hype and say how to use them. Cite sources.",
      true,
      false,
    ],
  },
  starter: [
    [
      '06',
      'A week of LinkedIn posts',
      'Write 5 LinkedIn posts for this week, one per workday: a lesson learned, a common client mistake, a short how-to, an opinion and a question.',
    ],
    [
      '01',
      'Reply template for inquiries',
      'Write a reply we can send to every new inquiry the same day. Show that we read their message, ask three good questions and offer a 20-minute call.',
    ],
    [
      '04',
      'Proposal follow-up email',
      'Write a short email for a client who got our proposal a week ago and has not answered. Make it easy to say yes, ask a question or say not now.',
    ],
    [
      '05',
      'Case study template',
      'Make a one-page case study template: client, problem, what we did, result in numbers and a quote. Add the six questions to ask the client for it.',
    ],
    [
      '02',
      'Proposal template',
      'Make a proposal template for our main service: goal, approach, deliverables, timeline, two price options, what is not included and next steps.',
    ],
  ],
  samples: [
    [
      '01',
      'Reply to a new inquiry',
      `Hi Rachel,

Thanks for your note. A launch in eight weeks with a small team is tight, but we've seen it work when the first two weeks are spent on the right things.

Before we talk, it would help to know:
1. What has to be true on launch day?
2. Who decides on your side?
3. What have you tried so far?

Would 20 minutes on Tuesday or Wednesday suit you?

Best,
{biz}`,
    ],
    [
      '04',
      'Proposal follow-up',
      `Hi Daniel,

I wanted to check in on the proposal from last week. If it's easier, just reply with a number:

1. Looks good, let's start
2. I have a question, call me
3. Not now, try me again next quarter

If the budget is the sticking point, we could begin with the audit alone and decide on the rest afterwards.

Best,
{biz}`,
    ],
  ],
};
