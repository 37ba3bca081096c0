import { cos, FOR_OWNER, paste, replyEmail, reviews, task, type Tasks } from './shapes.js';
import { agency as team } from '../templates/agency.js';

export const agency: Tasks = {
  '01': [
    paste(
      'Reply to an inquiry',
      'the inquiry',
      'Reply to the inquiry below. Show in one sentence that we understood the real problem, ask the two or three questions that decide whether we fit, and offer two times for a 20-minute call.',
    ),
    paste(
      'First message to a company',
      'the company and why it fits',
      'Write a first email to the company below. Start with something specific we noticed, give one useful thought for free and ask one easy question. Under 120 words, with a subject line.',
    ),
    task(
      'Questions for a first call',
      'Write a guide for a 20-minute first call: opening, eight questions about goal, budget, timing and who decides, signs that we are not a fit, and how to agree on the next step.',
    ),
  ],
  '02': [
    paste(
      'Proposal from call notes',
      'the call notes',
      `Write a proposal from the call notes below: the client's goal in their own words, our approach in steps, deliverables, timeline, two price options, what is not included and how to start. ${FOR_OWNER} say which prices you assumed.`,
    ),
    paste(
      'Tighten a proposal',
      'the proposal',
      `Make the proposal below shorter and stronger. Move the client and the result to the front and cut what is about us. ${FOR_OWNER} point out anything vague that could lead to unpaid work.`,
    ),
    task(
      'Three service packages',
      'Turn our services into three packages with clear names: who each one is for, what they get, price or price range, time needed and what is not included. Make the middle one the natural choice.',
    ),
  ],
  '03': [
    paste(
      'Project plan from a scope',
      'the scope and deadline',
      'Make a project plan from the scope below: milestones by week, who does what, days for client feedback and some spare time. Mark the three places where it is most likely to slip.',
    ),
    task(
      'Kickoff to launch timeline',
      'Make a reusable timeline for our most common project, from kickoff to handover: phases, typical length, what we need from the client and when, and who signs off each phase.',
    ),
    task(
      'Weekly workload check',
      'Make a table for checking every Monday who has time and who has too much: people, projects, hours available, hours planned and deadlines. Add three rules for what to move first.',
    ),
  ],
  '04': [
    paste(
      'Follow up on a proposal',
      'the proposal and what was said',
      'Write a follow-up for the proposal below, which got no answer. Bring one new thought that helps them decide, name the most likely worry and ask a question they can answer in one line.',
    ),
    task(
      'Three-step proposal follow-up',
      'Write three follow-ups for a proposal without an answer, for day 3, day 10 and day 30. Each gives something useful, and the last one closes the file politely.',
    ),
    task(
      'Check in with past clients',
      'Write a short message to a client whose project ended half a year ago. Ask how the result is doing, offer one idea that fits and make it easy to reply without buying anything.',
    ),
    task(
      'After an event or meeting',
      'Write two follow-up messages for people we met at an event: a LinkedIn note of under 300 characters and an email for the next day. Leave a gap for what we talked about and suggest one easy next step.',
    ),
  ],
  '05': [
    ...reviews({
      thing: 'our work',
      sites: 'Google, LinkedIn or Clutch',
      who: 'client',
      askOn: 'Google or LinkedIn',
      when: 'two weeks after a successful project',
    }),
    paste(
      'Case study from project notes',
      'the project notes',
      'Write a one-page case study from the project notes below: the problem, what we did, the result in numbers and what others can learn from it. Use only results that are in the notes, and add a two-line version for our website.',
    ),
  ],
  '06': [
    paste(
      'Article from rough notes',
      'the notes',
      'Turn the notes below into an article of about 700 words: one clear point, examples from real work, short sections and a title with two alternatives. Add a two-sentence summary to share.',
    ),
    paste(
      'LinkedIn posts from an article',
      'the article',
      'Turn the article below into four LinkedIn posts, each with one idea that works by itself: a lesson, a how-to, an opinion and a question. Strong first lines and no string of hashtags.',
    ),
    task(
      'A month of content',
      'Plan a month of content for us: two articles, eight LinkedIn posts and one newsletter, all built on three problems our clients have. Give titles, main points and dates.',
    ),
    task(
      'Client newsletter',
      'Write a short newsletter for clients and contacts: one thing we learned, one practical tip, one short client story to fill in and an easy way to reply. Under 250 words, with three subject lines.',
    ),
  ],
  '07': [
    replyEmail('a client, a partner or a lead'),
    paste(
      'Say no to extra work',
      "the client's request",
      "Write a friendly, clear reply to the request below, which isn't part of the agreed work. Say what is included, offer to add it for a price or swap it for something else, and keep the good mood.",
    ),
    task(
      'Emails for awkward moments',
      'Write five short emails we can adapt: a project starts late, feedback is overdue, a meeting has to move, we made a mistake, and a price goes up. Honest, calm and with a next step each.',
    ),
  ],
  '08': [
    paste(
      'Brief before a client call',
      'the company and who we meet',
      'Research the company below before our call: what it sells, recent news, market, rivals and likely problems. One page, then five smart questions and one idea to mention.',
    ),
    paste(
      'Compare three competitors',
      "the client's company and its competitors",
      'Research the companies below: offer, prices, message, customers, strengths and weak spots. Make a comparison table and end with the three best openings for our client.',
    ),
    task(
      'Prices of agencies like ours',
      'Research what agencies and consultants like us charge in our market: hourly rates, project prices and monthly retainers. Show the usual ranges, what explains them and where we could stand.',
    ),
  ],
  '09': [
    paste(
      'Invoice from project notes',
      'the project, hours and rates',
      `Write an invoice from the notes below: line items the client will recognize, hours or fixed price, tax, total, due date and how to pay. Show the sums. ${FOR_OWNER} list what is missing.`,
    ),
    paste(
      'Remind about an unpaid invoice',
      'the invoice details',
      'Write three reminders for the unpaid invoice below: friendly for now, clear for next week, firm for next month. Keep the relationship intact and repeat the amount, the number and how to pay.',
    ),
    task(
      'Project profit worksheet',
      'Make a worksheet that shows what a project really earned: price, hours planned and used, freelancers, tools and profit per hour. Fill in one example and say which number should worry us.',
    ),
  ],
  '10': [
    paste(
      'Pitch deck from notes',
      'the notes about the client and our idea',
      'Write a pitch deck of ten slides from the notes below. For each slide, give a headline that makes the point, at most 25 words of text, a picture or chart idea and what to say.',
    ),
    paste(
      'Shorten a long deck',
      'the text of the slides',
      'Cut the deck below to the eight slides that matter. Say what to drop and why, then write the new headlines and texts so that the story can be understood from the headlines alone.',
    ),
    task(
      'Our agency in five slides',
      'Write five slides that introduce us: the problem we solve, how we work, proof, who is on the team and how to start. Give headline, short text, picture idea and speaker notes.',
    ),
  ],
  '11': [
    task(
      'Welcome email for new clients',
      'Write the welcome email for a new client: what happens in the first two weeks, who they talk to, what we need from them and the kickoff date. Warm, and easy to skim.',
    ),
    task(
      'Client questionnaire',
      'Write an onboarding questionnaire of at most 15 questions: goals, customers, brand, earlier attempts, who decides, access and how they like to work. Add a short reason where a question may seem odd.',
    ),
    task(
      'Kickoff meeting agenda',
      'Write the agenda for a 60-minute kickoff: goals, what success looks like, roles, timeline, risks and next steps, with minutes for each. Add the email that goes out before and the notes template for after.',
    ),
  ],
  '12': [
    paste(
      'Status update for a client',
      'the project notes',
      'Write a status update from the notes below that the client can read in one minute: done, next, decisions we need, risks, and whether time and budget are on track. No excuses and no jargon.',
    ),
    paste(
      'Deliver bad news',
      'what happened',
      'Write a message that tells the client about the problem below: what happened, what it means for them, what we are already doing and what they can choose. Add short answers to the three questions they will ask.',
    ),
    task(
      'Quarterly client review',
      'Write the agenda and questions for a quarterly client review: results, what annoyed them, what changed in their business and ideas for the next quarter. Add the invitation.',
    ),
  ],
  '13': cos({
    team,
    metrics: 'new inquiries, proposals sent and won, hours billed, unpaid invoices and client mood',
    example: 'proposals to the Proposal Writer and check-ins to the Account Manager',
    more: 'more of the clients we do our best work for',
  }),
  '14': [
    paste(
      'Job ad for a role',
      'the role and what matters',
      'Write a job ad for the role below: what the person will really do, what good looks like after six months, pay range, how we work and an application that takes ten minutes. No worn-out phrases.',
    ),
    task(
      'Brief for a freelancer',
      'Write a freelancer brief we can reuse: background, task, deliverables, examples we like, deadline, budget, rounds of changes and who answers questions. Fill it in for one typical task.',
    ),
    task(
      'Fair interview plan',
      'Write an interview plan of two talks and one small paid task: questions, what a good answer shows, and a score sheet that treats every candidate the same.',
    ),
  ],
  '15': [
    paste(
      'Monthly client report',
      'the numbers',
      'Write a one-page report from the numbers below: the result in one sentence, three changes that matter, the likely reasons, and what we do next month. Say clearly what the numbers cannot show.',
    ),
    paste(
      'Explain a drop in results',
      'the numbers before and after',
      'List the likely reasons for the drop in the numbers below. Sort them by how well the data supports them, say what to check next and write the explanation for the client.',
    ),
    task(
      'Report template for clients',
      'Make a monthly report template for our main service: the five numbers that matter, how to show them, a place for the story behind them, next steps and a line for the budget.',
    ),
  ],
  '16': [
    paste(
      "Trends in a client's industry",
      'the industry',
      'Research what is changing in the industry below. Pick the five changes that matter within a year, with proof, who is affected and one thing we could suggest to a client.',
    ),
    task(
      'New tools for our work',
      'Research tools that came out or changed a lot this year and could save an agency like ours time. Compare five by price, benefit, learning time and how they handle client data.',
    ),
    task(
      'Services clients will ask for',
      'Research which new services businesses are asking agencies and consultants for. Suggest three that fit us, with demand, usual price, what we would have to learn and a small first offer.',
    ),
  ],
};
