/*
 * Supplies the ready-made tasks of a real estate business as plain data that LIBRARY looks up by
 * business type and then by desk. Most prompts are written out here, and the helpers from
 * shapes.js add the fixed ending, so a prompt must not carry MINE itself. Review replies, the
 * email reply and the planning desk take their sentences from shapes.js and receive short phrases
 * that have to fit there grammatically. The planning desk also gets the business template, from
 * which cos() lists the other agents, since an agent knows only their own role. A role renamed in
 * the template therefore reaches that list, but not the names typed into example.
 */
import { cos, FOR_OWNER, paste, replyEmail, reviews, task, type Tasks } from './shapes.js';
import { realestate as team } from '../templates/realestate.js';

/**
 * The second argument of paste() completes a sentence: 'the address' gives "Paste the address
 * below:". It must stay on one line, because isUnfilled() looks for that line at the end of the
 * text to tell that the owner has added nothing yet. FOR_OWNER ends in a comma, so the words after
 * it go on in lower case, and it comes last because answers are split at "For you:" and customers
 * get only what stands before it. In reviews(), who follows "a happy", so it is a singular noun,
 * and when follows "to send", giving "to send a week after closing". reviews() returns an array
 * and needs the spread, while replyEmail() returns one task.
 */
export const realestate: Tasks = {
  '01': [
    paste(
      'Reply to a buyer lead',
      "the lead's message",
      'Reply to the buyer below. Answer their question about the home first, ask about timing, area and whether they have talked to a lender, and offer two times for a showing.',
    ),
    paste(
      'Reply to a seller lead',
      "the lead's message",
      'Reply to the homeowner below who is thinking of selling. Thank them, ask three easy questions about the home and their timing, and offer a short visit to talk about its price, with no pressure to sign.',
    ),
    task(
      'Open house visitor reply',
      'Write a text message and an email for people who visited our open house, to send the same evening. Thank them, ask what they thought of the home and offer to show them similar ones.',
    ),
    task(
      'Missed-call text messages',
      "Write three text messages to send when we miss a call: from a yard sign, from an online listing and after hours. Keep each under 160 characters and say when we'll call back.",
    ),
  ],
  '02': [
    paste(
      'Write a listing description',
      'the property facts',
      'Write a listing description from the property facts below in three lengths: 50 words, 150 words and 250 words. Lead with the best feature, use only the facts given and follow fair housing rules.',
    ),
    paste(
      'Improve a listing description',
      'the description',
      `Rewrite the listing description below so that it is clearer and more inviting. Cut worn-out phrases and lead with what makes the home different. ${FOR_OWNER} point out anything that may break fair housing rules.`,
    ),
    paste(
      'Announce a price change',
      'the listing and its new price',
      'Write the announcement of the new price below: two lines for the listing, a social post and an email to people who saw the home. Sound confident, not desperate.',
    ),
    task(
      'Photo list for a listing',
      'Make a photo list for a typical listing of ours: which rooms and angles, in what order, the best time of day, and what the seller should put away before the photographer comes.',
    ),
  ],
  '03': [
    paste(
      'Plan a showing tour',
      'the addresses and available times',
      'Plan a showing tour from the homes below. Put them in a sensible driving order with 30 minutes each, leave time to talk, and write the confirmation message for the buyer.',
    ),
    task(
      'Showing messages for sellers',
      'Write the text messages a seller gets around a showing: the request, the reminder with a short get-ready list, the all-clear afterwards and the feedback the next day.',
    ),
    task(
      'Feedback request for agents',
      "Write a short message that asks the buyer's agent for feedback after a showing, with three questions they can answer in a minute: price, condition and interest. Add one reminder.",
    ),
  ],
  '04': [
    task(
      'Six-week buyer follow-up',
      'Write five messages for a buyer who went quiet, spread over six weeks. Each brings something useful, such as a new listing, a lender tip or a neighborhood fact, and asks one easy question.',
    ),
    task(
      'Follow-up after a home valuation',
      'Write three messages for a homeowner who asked what their home is worth but did not list it: after 3 days, 2 weeks and 2 months. Give a useful market fact each time, not pressure.',
    ),
    task(
      'Keep in touch with past clients',
      'Plan a year of contact with past clients: one message each quarter and one on the day they got their keys. Write all five, personal and short, with no sales pitch.',
    ),
    task(
      'Expired listing letter',
      `Write a respectful letter to a homeowner whose listing expired without a sale. Show understanding, give two likely reasons a home like theirs did not sell, and offer a fresh look at the plan. ${FOR_OWNER} remind us to check that it is no longer listed with another agent.`,
    ),
  ],
  '05': [
    ...reviews({
      thing: 'our service',
      sites: 'Google, Zillow or Facebook',
      who: 'client',
      askOn: 'Google or Zillow',
      when: 'a week after closing',
    }),
    task(
      'Ask for a referral',
      'Write a short, personal message that asks a past client whether they know someone who plans to buy or sell. Make it easy to pass on our contact details, and offer no reward.',
    ),
  ],
  '06': [
    paste(
      'Post a new listing',
      'the property facts',
      'Write social posts for the new listing below: one for Facebook, one for Instagram and a script for a 30-second walk-through video. Start with the best feature and follow fair housing rules.',
    ),
    paste(
      'Just sold post',
      'the sale and what made it special',
      "Write a just sold post about the sale below that tells a small story and thanks everyone involved. Leave out the price and the client's name unless they are given as approved.",
    ),
    task(
      'A month of post ideas',
      'Plan 12 social posts for this month, three a week: local places, home care, answers for buyers and sellers, and our listings. Give each one a first line and a photo or video idea.',
    ),
  ],
  '07': [
    replyEmail('a client, another agent or a lender'),
    task(
      'Monthly client newsletter',
      "Write this month's newsletter for past clients and leads: one market fact in plain words with a gap for our local number, one seasonal home tip, one local event to fill in and a friendly closing line.",
    ),
    task(
      'Email introducing our service',
      'Write two short emails that introduce how we work, one for new buyers and one for new sellers: the first steps, how often they will hear from us and what to send us now.',
    ),
  ],
  '08': [
    paste(
      'Market snapshot for an area',
      'the neighborhood or ZIP code',
      'Research the housing market in the area below: typical price, change over a year, homes for sale and days on the market. Say in plain words what it means for buyers and for sellers.',
    ),
    paste(
      'Background on an address',
      'the address',
      'Research public facts about the address below: past sales, taxes, lot, flood zone, schools that serve it and planned building nearby. Mark what we have to verify before we use it.',
    ),
    task(
      'Mortgage rates this week',
      'Research where mortgage rates stand this week and what moved them. Write a five-sentence summary for clients and one social post, with an example payment and no predictions.',
    ),
  ],
  '09': [
    paste(
      'Timeline from a contract',
      'the dates and terms of the contract',
      'Make a timeline from accepted offer to closing out of the terms below: every deadline, who is responsible and when to send a reminder. Mark unclear dates for the broker to check.',
    ),
    task(
      'Contract to closing checklist',
      'Make a checklist from accepted offer to closing, in order: deposit, inspection, appraisal, loan, title, insurance, final walk-through and keys. Add who does what and what often causes delays.',
    ),
    task(
      'Deadline reminder emails',
      'Write short reminder emails for the deadlines that slip most often: inspection, loan documents, insurance and the final walk-through. One version for the client and one for the other agent.',
    ),
  ],
  '10': [
    paste(
      'Pricing summary for a seller',
      'the home and comparable sales',
      `Write a pricing summary for the seller from the home and comparable sales below: a table, what makes each one better or worse, a price range and the price you would list at. ${FOR_OWNER} say to verify the data in the MLS.`,
    ),
    paste(
      'Cover note for an offer',
      'the offer terms',
      'Write a short cover note to the listing agent for the offer below. Show why the buyer is reliable and the terms are easy to accept, and leave out personal details that could raise fair housing concerns.',
    ),
    paste(
      'Compare several offers',
      'the offers',
      'Compare the offers below in a table: price, money left for the seller, loan type, conditions, dates and risk. Then explain in plain words what each choice means, and leave the decision to the seller.',
    ),
  ],
  '11': [
    paste(
      'Call notes to lead note',
      'the call notes',
      'Turn the call notes below into a lead note: name, number, buying or selling, property, timing, budget and next step. Then write the text message that confirms what we agreed.',
    ),
    task(
      'Phone script for sign calls',
      'Write a phone script for people who call about a yard sign: answer their question, find out what they are looking for, and offer a showing. Add what to say if the home is already under contract.',
    ),
    task(
      'Voicemail greetings',
      "Write three voicemail greetings of under 20 seconds: for showings, evenings and days off. Say what details to leave, when we'll call back and who to call if it's urgent.",
    ),
  ],
  '12': [
    paste(
      'Weekly update for a seller',
      "the week's showings and feedback",
      'Write the weekly update for the seller from the notes below: showings, feedback in fair words, what similar homes did, and one suggestion for next week. Honest and calm.',
    ),
    task(
      'Guide for first-time buyers',
      'Write a one-page guide for first-time buyers: the steps from loan approval to keys, about how long each takes, what we do, and what they should not do before closing, such as buying a car on credit.',
    ),
    task(
      'Get-ready list for sellers',
      'Write a get-ready list for sellers before photos and showings, split into one weekend, one evening and ten minutes before a visit. Put the cheapest changes with the biggest effect first.',
    ),
  ],
  '13': cos({
    team,
    metrics: 'new leads, showings, listings, offers, closings and messages to past clients',
    example: 'new leads to the Lead Responder and posts to Social Media',
    more: 'more listings and serious buyers',
  }),
  '14': [
    paste(
      'Plan an open house',
      'the property, date and time',
      'Plan the open house below: a schedule from one week before to the evening after, signs, what to bring, five talking points about the home and an invitation for the neighbors.',
    ),
    task(
      'Sign-in sheet and questions',
      'Write a short open house sign-in sheet that people are happy to fill in, and six friendly questions that show who is ready to buy. Avoid questions that fair housing rules forbid.',
    ),
    task(
      'Open house thank-you messages',
      'Write three thank-you messages for open house visitors: someone very interested, someone just looking and a neighbor. Each ends with a different easy next step.',
    ),
  ],
  '15': [
    paste(
      'Explain a closing cost sheet',
      'the cost estimate without account numbers',
      'Explain the cost estimate below to a buyer line by line in plain words: what it is, who it goes to and what they can ask the lender about. Say that it is not legal or financial advice.',
    ),
    task(
      'Compare common home loans',
      'Explain the most common kinds of home loan in a simple table: down payment, who it suits, benefits and drawbacks. Add five questions to ask a lender and say that it is not financial advice.',
    ),
    task(
      'What happens on closing day',
      'Write a one-page guide to closing day for buyers: what to bring, what they sign, how to send money safely and spot wire fraud, and when they get the keys. Say that it is not legal advice.',
    ),
  ],
  '16': [
    paste(
      'Neighborhood guide',
      'the neighborhood',
      'Research the neighborhood below and write a one-page guide: shops, food, parks, transport, typical travel times and what is being built. Stick to facts and places, and say nothing about who lives there.',
    ),
    task(
      'Local events this month',
      'Research events in our area this month that homeowners and newcomers would enjoy. Pick ten with date, place, cost and link, and write a social post that introduces the list.',
    ),
    task(
      'Trusted helpers for new owners',
      'Research well-reviewed movers, cleaners, electricians, plumbers and locksmiths in our area, two of each. Make a list for new homeowners with contact details and what reviews praise. Say that we earn nothing from it.',
    ),
  ],
};
