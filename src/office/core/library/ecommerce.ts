/*
 * Supplies the online-store counterpart of the contractor catalogue, with the same key range and
 * the same helpers but prompts about products, orders and shoppers. A key's subject belongs to its
 * own catalogue: '04' holds abandoned-cart prompts here and quote follow-ups there, so a prompt
 * can't be moved across by key alone. The helper calls run once during import, which means the
 * bindings from shapes.js and the template must already be initialized when this module is
 * evaluated. After that, reading a key returns the list already built rather than building a new
 * one.
 */
import { cos, etsyTags, FOR_OWNER, paste, reviews, task, type Tasks } from './shapes.js';
import { ecommerce as team } from '../templates/ecommerce.js';

/**
 * Keep the kind of helper matched to the wording: a prompt that says "below" needs paste, whose
 * second argument describes what to supply, such as 'the offer', while task takes just a title and
 * a prompt. Square brackets in [cart link] and [discount] are literal text that stays in the
 * prompt; in contrast, ${FOR_OWNER} is replaced while the object is built, which is why those
 * prompts use backticks. The example passed to cos names roles as plain text, so renaming a role
 * in the template leaves this sentence unchanged. In '05', shared review entries come before the
 * store's own task because the spread is first.
 */
export const ecommerce: Tasks = {
  '01': [
    paste(
      'Answer a customer',
      "the customer's message",
      'Answer the customer below. Solve it in one reply if possible: answer each question, follow our store policies and say exactly what happens next and when.',
    ),
    paste(
      'Answer a return request',
      "the customer's message",
      'Write a reply to the return request below. Say whether it fits our return policy, give the steps and when the money comes back, and offer an exchange where it makes sense.',
    ),
    paste(
      'Calm an angry customer',
      "the customer's message",
      `Write a reply to the angry customer below. Show that we understood, apologize once without excuses, and offer one concrete solution with a date. ${FOR_OWNER} name the most we should offer, and why.`,
    ),
    task(
      'Ten saved support replies',
      'Write ten short saved replies for the questions stores get most: tracking, late package, address change, cancellation, return, refund time, damaged item, wrong item, discount code and out of stock.',
    ),
  ],
  '02': [
    etsyTags(),
    paste(
      'Write a product description',
      'the product facts',
      'Write a product page from the facts below: title, two opening lines, five bullet points that each answer a buyer question, size and care details, and a line for search results of under 155 characters.',
    ),
    paste(
      'Improve a product page',
      'the product page text',
      `Improve the product page below: rewrite it so that use, size, material and delivery are clear within ten seconds. ${FOR_OWNER} list what a shopper has to guess now.`,
    ),
    paste(
      'Adapt a text for marketplaces',
      'the product description',
      'Turn the product description below into versions for Amazon (title and five bullet points), eBay (title of under 80 characters and a short text) and Instagram Shopping. Keep every fact the same.',
    ),
  ],
  '03': [
    paste(
      'Write about a late package',
      'the order and tracking details',
      'Write to the customer of the late order below before they have to ask: where it is, the new date, what we are doing and what they can choose if it is not there by then.',
    ),
    task(
      'Order emails from start to finish',
      'Write the emails a customer gets after ordering: order received, packed, on its way and delivered. Each under 80 words, with a subject line and one useful tip instead of advertising.',
    ),
    task(
      'Packing checklist',
      'Make a packing checklist that prevents wrong and broken orders: check, wrap, insert, label and photograph. Add what to do differently for fragile, large and gift orders.',
    ),
    task(
      'Plan for the holiday rush',
      'Make a shipping plan for the holiday season: last order dates to confirm with our carriers, packing supplies, extra help, messages for the store and what to do when packages run late.',
    ),
  ],
  '04': [
    task(
      'Three abandoned cart emails',
      'Write three emails for shoppers who left their cart, for 1 hour, 1 day and 3 days later: a reminder, an answer to the most likely doubt, and proof from other buyers. Two subject lines each and no false hurry.',
    ),
    task(
      'Abandoned cart text messages',
      'Write two text messages for shoppers who left their cart and agreed to get texts. Keep each under 160 characters, with [cart link] and how to opt out.',
    ),
    task(
      'Email for viewed products',
      'Write an email for shoppers who looked at a product several times without adding it to the cart. Help them decide with a size or choice tip, one customer question answered and similar products.',
    ),
    task(
      'Checkout doubts and fixes',
      'List the ten most likely reasons shoppers leave our checkout, such as shipping cost, trust or payment choices. For each, write the short text that would answer it on the page and say where to put it.',
    ),
  ],
  '05': [
    ...reviews({
      thing: 'a product of ours',
      sites: 'our store, Google or Trustpilot',
      who: 'customer',
      askOn: 'the product page',
      when: 'a week after delivery',
    }),
    task(
      'Turn reviews into product texts',
      'Make a simple monthly routine for using reviews: which words to look for, how to sort praise and complaints, and how to turn them into better product texts, photos and answers. Include a table to fill in.',
    ),
  ],
  '06': [
    paste(
      'Launch a product',
      'the product details',
      'Write the social posts for launching the product below: a teaser, launch day and three days after. For each, give the caption, a photo or video idea and one question to followers.',
    ),
    task(
      'A month of post ideas',
      'Plan 12 social posts for this month, three a week: products in use, customer questions, how things are made or packed, and small tips. Give each one a first line and a photo or video idea.',
    ),
    task(
      'Three short video scripts',
      'Write three scripts for 20-second vertical videos about our best sellers: one problem solved, one comparison and one packing an order. Give the first two seconds, shots, text on screen and caption.',
    ),
  ],
  '07': [
    paste(
      'Write a newsletter',
      'the news or products',
      'Write a newsletter about the news below: one main idea, a subject line with two alternatives, preview text, under 200 words and one button. Sound like a person, not a flyer.',
    ),
    task(
      'Welcome emails',
      'Write three welcome emails for new subscribers: who we are and the promised offer, our best sellers with who they suit, and answers to the three doubts people have before a first order.',
    ),
    task(
      'Win-back emails',
      'Write two emails for customers who have not ordered for six months: one that shows what is new and one that asks whether they still want to hear from us. Short, friendly and easy to leave.',
    ),
    task(
      'Sale campaign',
      'Write the emails for a weekend sale: early access for subscribers, start, last day. Give each a subject line and clear terms with [discount], and keep every deadline real.',
    ),
  ],
  '08': [
    paste(
      'Study a competitor',
      "the competitor's website",
      'Research the competitor below: products, prices, shipping, promises, reviews and how they advertise. Show where they beat us, where we beat them and three things to do this month.',
    ),
    paste(
      'Test a product idea',
      'the product idea',
      'Research whether the product idea below would sell in our store: demand, season, prices, rivals and common complaints. Give a clear yes, no or not yet and a small first test.',
    ),
    task(
      'What buyers complain about',
      'Research reviews of products like ours on large stores and marketplaces. List the ten most common complaints and how our products, photos or texts could answer each one.',
    ),
  ],
  '09': [
    paste(
      'Real profit per product',
      'the products with price, costs and fees',
      'Work out what each product below really earns after purchase price, shipping, packing, payment and marketplace fees, ads and returns. Rank them and say which price or cost to change first.',
    ),
    paste(
      'Monthly money summary',
      "this month's sales and expenses",
      'Sum up the month below on one page: sales, refunds, fees, ads, goods, shipping and profit. Name the two biggest changes and list what is missing for the accountant.',
    ),
    task(
      'Discount calculator',
      'Make a table that shows how many more orders we need to earn the same profit at 10, 15, 20 and 30 percent off. Fill it in for one example product and explain how to use our own numbers.',
    ),
  ],
  '10': [
    paste(
      'Google search ads',
      'the product details or the text of its page',
      'Write a Google search ad for the product below: 10 headlines of up to 30 characters, 4 descriptions of up to 90 characters, and search words to use and to exclude. Count the characters.',
    ),
    paste(
      'Facebook and Instagram ads',
      'the product details',
      'Write three ads for the product below, each with another idea: a problem solved, a happy customer moment and a clear comparison. Give main text, headline, picture idea and who to show it to.',
    ),
    paste(
      'Find out why ads fail',
      'the ad texts and numbers',
      'Look at the ads and numbers below. Say whether the problem is the ad, the audience, the price or the page, how sure you are, and what to change first. Write the improved ad.',
    ),
    task(
      'First ad test for little money',
      'Plan a first two-week ad test for a small budget: one product, two ideas, daily spend, what to measure and the numbers at which to stop, keep going or spend more.',
    ),
  ],
  '11': [
    paste(
      'Make a policy easier to read',
      'the policy',
      `Rewrite the policy below in plain words without changing what it says. Start with a three-line summary and use short headings. ${FOR_OWNER} list anything unclear or missing and recommend a legal review.`,
    ),
    task(
      'Shipping and returns page',
      `Write our shipping and returns page: costs, delivery times, returns step by step, refunds, damaged packages and exceptions. Put the answer before the detail. ${FOR_OWNER} recommend a legal review.`,
    ),
    task(
      'FAQ for a product page',
      'Write eight questions and answers for a typical product page of ours, in the words shoppers use: size, material, fit, care, delivery, returns, gifts and safety.',
    ),
    task(
      'Privacy page outline',
      'Outline our privacy page in plain words: what data a store like ours collects, why, which kinds of services see it, cookies, and how customers ask for their data. Mark what a lawyer must complete.',
    ),
  ],
  '12': [
    paste(
      'Message to a creator',
      "the creator's profile and what they post",
      'Write a first message to the creator below. Mention something they really made, say which product fits and why, and propose one simple way to work together. Under 100 words.',
    ),
    task(
      'Brief for a creator',
      'Write a one-page brief for creators: the product, who it is for, three facts to mention, what not to claim, how to mark it as an ad, dates, pay and rights to use the video. Leave them their own style.',
    ),
    task(
      'How to pick creators',
      'Make a checklist for picking small creators who fit our store: audience, comments, tone, earlier ads and signs of bought followers. Add a score table and a fair first offer.',
    ),
  ],
  '13': cos({
    team,
    metrics: 'visitors, orders, average order, returns, ad spend, profit and reviews',
    example: 'a newsletter to the Email Marketer and new product texts to the Product Copywriter',
    more: 'more profitable orders',
  }),
  '14': [
    paste(
      'What to reorder now',
      'the stock, monthly sales and delivery times',
      'Work out what to reorder from the numbers below: days of stock left, order date, quantity and cost. Sort by urgency and mark products where a mistake would be expensive.',
    ),
    task(
      'Reorder worksheet',
      'Make a worksheet for reorder points: sales per day, delivery time, safety stock and order quantity. Explain each column in one line and fill in two example products.',
    ),
    task(
      'Clear out slow sellers',
      'Plan how to clear products that hardly sell without hurting our brand: how to spot them, bundles, better photos, a fair price cut and what to do with the rest. Include the texts for the store.',
    ),
  ],
  '15': [
    paste(
      'Improve a page for search',
      "the page's text or link",
      'Improve the page below for search. Find the words shoppers use, then write a new title of under 60 characters, a description of under 155, headings and a better text that still reads naturally.',
    ),
    task(
      'Search words for our store',
      'Research 30 search phrases for our products that a small store can realistically be found for. Group them by what the shopper wants and say which page should answer each group.',
    ),
    task(
      'Ten blog ideas that sell',
      'Research questions that people ask before they buy products like ours. Suggest ten articles with title, search phrase, outline in three points and the product each should lead to.',
    ),
  ],
  '16': [
    paste(
      'Find a supplier',
      'the product you need',
      'Find five suppliers for the product below. Compare price, minimum order, samples, delivery time, certificates and warning signs in a table, and write the first email to the best two.',
    ),
    paste(
      'Check a supplier offer',
      'the offer',
      'Check the supplier offer below. Work out the full cost per piece with shipping, duty and fees, point out risks and missing terms, and write the questions to send back.',
    ),
    task(
      'Products that fit our store',
      'Research ten products that would go well with what we sell now. For each, give a likely buying and selling price, shipping problems, season and why our customers would want it.',
    ),
  ],
};
