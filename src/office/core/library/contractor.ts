/*
 * Builds, at module load, a catalogue of ready-made prompts for a trade business, grouped under
 * two-digit string keys. The entries come from helper calls: a task prompt can be used as written,
 * while a paste prompt names the material its user must supply and refers to it as being "below".
 * Review, email-reply and chief-of-staff style entries that vary by a few words are delegated to
 * shared builders, which receive the trade's vocabulary as arguments. The template is imported as
 * team because this module exports its own contractor, and two bindings of that name would clash.
 * It reaches the catalogue through key '13'.
 */
import { cos, FOR_OWNER, paste, replyEmail, reviews, task, type Tasks } from './shapes.js';
import { contractor as team } from '../templates/contractor.js';

/**
 * Keys are strings with a leading zero, so contractor['01'] finds a list while contractor[1] does
 * not. Enumeration order differs from source order: JavaScript puts integer-like keys first, so
 * Object.keys yields '10' to '16' and then '01' to '09'; sort the keys where order matters. Under
 * '05' the reviews result is spread so that its entries and the extra task share one flat list,
 * whereas cos under '13' supplies the whole value. Text after FOR_OWNER starts with a lowercase
 * verb because it continues that phrase. Limits such as 160 characters are instructions inside the
 * prompt; nothing here measures them.
 */
export const contractor: Tasks = {
  '01': [
    paste(
      'Reply to a new lead',
      "the lead's message",
      'Reply to the new lead below. Thank them by name, answer what they asked, ask at most three questions that we need for a price, and offer a visit or a quick call.',
    ),
    paste(
      'Turn down a job kindly',
      "the lead's message",
      "Write a kind reply that turns down the job below because it isn't a fit for us. Give a short, honest reason, say what kind of pro to look for and leave the door open for other work.",
    ),
    task(
      'Missed-call text messages',
      "Write three text messages to send when we miss a call: while we're on a job, in the evening and on a weekend. Keep each under 160 characters, say when we'll call back and ask what the job is.",
    ),
    task(
      'First questions for each service',
      'List the first questions to ask a new lead for each of our services, five at most, so that we can give a price range without a visit where possible. Add the photos to ask for.',
    ),
  ],
  '02': [
    paste(
      'Estimate from job notes',
      'the job notes',
      `Write an estimate from the job notes below: the work in plain words, materials and labor on separate lines, what is not included, the total, payment terms and how long the price holds. ${FOR_OWNER} say which prices you assumed.`,
    ),
    paste(
      'Good, better and best options',
      'the job details',
      'Turn the job below into three options: good, better and best. For each, say what it includes, how long it should last and what it costs. Recommend one and say why.',
    ),
    paste(
      'Check an estimate before sending',
      'the estimate',
      `Check the estimate below before it goes out. Look for missing steps, permits, disposal, travel time, wrong sums and anything a customer could misread. Give the corrected estimate. ${FOR_OWNER} list the problems.`,
    ),
    task(
      'Estimate visit checklist',
      'Make a one-page checklist for estimate visits in our trade: what to measure, what to photograph, what to ask the customer and which hidden problems to look for.',
    ),
  ],
  '03': [
    paste(
      "Plan next week's jobs",
      'the list of jobs',
      'Plan next week from the jobs below. Group them by area to save driving, start with promised dates, keep outdoor work easy to move and leave half a day free for emergencies. Show it day by day.',
    ),
    paste(
      'Move an appointment',
      'the appointment details',
      'Write a text message and a short email that move the appointment below. Apologize once, give the reason in a few words and offer two new times to choose from.',
    ),
    task(
      'Appointment reminders',
      'Write three text messages for a booked visit: the confirmation, a reminder the day before and one when we are on our way. Include the arrival window, who is coming and what to have ready.',
    ),
    task(
      'Bad weather messages',
      'Write two messages for a day when the weather stops outdoor work: one that tells customers how we will reschedule, and one that gives the crew useful indoor or shop work.',
    ),
  ],
  '04': [
    paste(
      'Follow up on a quote',
      'the quote',
      'Write a follow-up for the quote below, which got no answer. Mention their job, clear up the doubt they most likely have and ask one question that is easy to answer.',
    ),
    task(
      'Three-step quote follow-up',
      'Write three follow-ups for a quote without an answer, for day 2, day 7 and day 21, each as a text message and an email. Let the last one close the file politely and say how to come back to us.',
    ),
    task(
      'Yearly service reminder',
      'Write a reminder for customers whose last service was about a year ago: why it matters now, what the visit includes and how to book. Add a text message version.',
    ),
    task(
      'Win back past customers',
      "Write a friendly message to customers we haven't heard from in over a year. Ask how our work is holding up and suggest one seasonal job that fits our services.",
    ),
  ],
  '05': [
    ...reviews({
      thing: 'our work',
      sites: 'Google, Yelp or Facebook',
      who: 'customer',
      askOn: 'Google',
      when: 'on the day the job is finished',
    }),
    task(
      'Six quick review replies',
      'Write six short public replies to good reviews that we can adapt, one for each thing customers praise most: on time, tidy, fair price, solid work, friendly crew and quick repair.',
    ),
  ],
  '06': [
    paste(
      'Post about a finished job',
      'the job notes',
      "Write a social post about the finished job below: the problem, what we did and how it turned out. Add a caption for before-and-after photos and leave out the customer's name and address.",
    ),
    task(
      'A month of post ideas',
      'Plan 12 social posts for this month, three a week: tips, finished jobs, common questions and the people on our crew. Give each one a first line and a photo we can take on site.',
    ),
    task(
      'Door hanger for the neighbors',
      "Write a door hanger for the neighbors of a house where we're working: a headline, three short lines about what we do, a reason to call this month and our contact details.",
    ),
    task(
      'Website page for a service',
      'Write a website page for our most wanted service: signs that you need it, how we do it, what affects the price, five common questions and how to book.',
    ),
  ],
  '07': [
    replyEmail('a customer, a supplier or a subcontractor'),
    paste(
      'Answer a complaint',
      'the complaint',
      `Write a calm reply to the complaint below. Show that we understood it, own what is ours, promise only what we can keep and offer a time to come and look. ${FOR_OWNER} add three lines to say if we call first.`,
    ),
    paste(
      'Chase a late supplier order',
      'the order details',
      'Write a short, firm email to the supplier of the order below. Give the facts, say which job it is holding up, and ask for a delivery date and a backup solution by tomorrow.',
    ),
    task(
      'After-hours email reply',
      "Write an automatic email reply for evenings and weekends: when we'll answer, what to do in an emergency and which details and photos to send in the meantime.",
    ),
  ],
  '08': [
    task(
      'Local price check',
      'Research what our three main services cost in our area. Give the usual price range for each, what pushes it up or down, and how our prices compare.',
    ),
    task(
      'Study five local competitors',
      'Research five competitors in our area: what they offer, the prices they show, and what their reviews praise and complain about. Finish with three things we could do better.',
    ),
    task(
      'New tools and materials',
      'Research tools, materials and products that came out in our trade over the past year. Pick the five most useful for a small crew, with price, benefit and drawback.',
    ),
  ],
  '09': [
    paste(
      'Invoice from job notes',
      'the job notes',
      `Write an invoice from the job notes below: labor, materials, tax, any deposit already paid, total, due date and how to pay. Show the sums. ${FOR_OWNER} list anything that is missing.`,
    ),
    paste(
      'Remind about an unpaid invoice',
      'the invoice details',
      'Write three reminders for the unpaid invoice below: a friendly one for now, a clear one for next week and a firm one for next month. Repeat the amount, the invoice number and how to pay.',
    ),
    paste(
      'Check what a job earned',
      "the job's price, hours and costs",
      'Work out what the job below earned us: income minus materials, labor, travel and overhead, in dollars and in percent. Say where the estimate was off and what to charge next time.',
    ),
    task(
      'Month-end checklist',
      'Make a month-end checklist for our books that takes less than an hour: open invoices, receipts, mileage, subcontractors, bills, money to set aside for taxes and what to send the accountant.',
    ),
  ],
  '10': [
    paste(
      'Proposal for a large job',
      'the job notes',
      "Write a proposal for the large job below. Start with the customer's goal, then give the work in phases, a timeline, two price options, payments by phase, warranty and how to say yes.",
    ),
    task(
      'Yearly maintenance plan offer',
      'Write an offer for a yearly maintenance plan built on our services: what each visit includes, two price levels, what members get first and simple terms.',
    ),
    task(
      'Cover letter for proposals',
      'Write a half-page cover letter for our proposals: why people trust us with large jobs, how we keep a site clean and on schedule, and one marked line to personalize.',
    ),
    task(
      'Proposal terms in plain words',
      `Write one page of plain-language terms for our proposals: payments, extra work, delays, access, cleanup and warranty. ${FOR_OWNER} recommend a legal review before the first use.`,
    ),
  ],
  '11': [
    paste(
      'Voicemail to job note',
      'the phone message',
      'Turn the phone message below into a job note with name, number, address, problem and how urgent it is. Then write the text message that we send back right away.',
    ),
    task(
      'Phone script for new callers',
      'Write a phone script for new callers: a warm greeting, the questions in the right order, what to say about price and how to book the visit. Add answers for "I\'m just comparing prices" and "Can you come today?".',
    ),
    task(
      'Voicemail greetings',
      "Write three voicemail greetings of under 20 seconds: for when we're on a job, after hours and on holidays. Say what details to leave and when we'll call back.",
    ),
    task(
      'Answers to ten common questions',
      'Write answers to the ten questions callers ask most in our trade, such as price, timing, insurance, warranty and payment. Two spoken sentences each.',
    ),
  ],
  '12': [
    paste(
      'Progress update for a customer',
      'the job notes',
      'Write a short update for the customer of the job below: what is done, what comes next, whether we are on schedule and anything they have to decide. Plain words, no trade terms.',
    ),
    paste(
      'Explain extra work',
      'the extra work and its price',
      'Write a message that explains the extra work below: what we found, why it matters, the options with price and added time, and a clear line to approve before we go on.',
    ),
    task(
      'Guide for the first work day',
      'Write a one-page guide for customers before we start: arrival times, parking, noise and dust, pets, water or power cuts, payments and who to call with questions.',
    ),
    task(
      'Job finished message',
      "Write the message we send when a job is finished: what we did, how to look after it, what the warranty covers and how to reach us if something isn't right.",
    ),
  ],
  '13': cos({
    team,
    metrics: 'new leads, quotes sent, jobs won, jobs finished, income and unpaid invoices',
    example: 'quotes to the Estimator and reminders to Follow-Up',
    more: 'more booked jobs',
  }),
  '14': [
    task(
      'Job ad for a tradesperson',
      'Write a job ad for an experienced tradesperson in our line of work: what a normal week looks like, pay range, hours, tools and vehicle, what we expect and how to apply by text in two minutes.',
    ),
    task(
      'Interview questions',
      'Write ten interview questions for a new crew member, with what a good answer sounds like and what should worry us. Add one small hands-on test for our trade.',
    ),
    task(
      'Plan for the first week',
      "Write a day-by-day plan for a new crew member's first week: paperwork, safety, tools, how we treat customers, who they work with and a short talk on Friday.",
    ),
  ],
  '15': [
    paste(
      'Permits for a job',
      'the job and its town',
      'Research which permits, inspections and licenses the job below needs. List the steps in order with the office, forms, documents, fee and usual waiting time, and say to confirm it with the local building department.',
    ),
    task(
      'License and insurance checklist',
      'Research which licenses, registrations and insurance a business like ours needs in our area. Make a checklist with the office to confirm each one with and room for renewal dates.',
    ),
    task(
      'Explain permits to customers',
      'Write a short explanation for customers of why some jobs need a permit: who applies, what it costs, how long it takes and what can go wrong without one.',
    ),
    task(
      'Job site safety checklist',
      'Make a one-page daily safety checklist for our kind of job sites: people, tools, ladders, power, dust, weather, first aid and keeping the customer safe. Say which points local rules may add to.',
    ),
  ],
  '16': [
    paste(
      'Compare material prices',
      'the materials list',
      'Find the best places to buy the materials below near us or online. Compare price, stock, delivery time and minimum order in a table, and say what you would buy where.',
    ),
    paste(
      'Find a hard-to-get part',
      'the part, brand and model number',
      'Find the part below. Give sellers with price and delivery time, parts that fit in its place, and how to make sure it is the right one before we order.',
    ),
    task(
      'Backup suppliers near us',
      'Find two backup suppliers in our area for each main material we use. Compare opening hours, delivery, trade accounts and returns, so that a missing part never stops a job.',
    ),
  ],
};
