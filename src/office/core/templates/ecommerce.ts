import { CHIEF_OF_STAFF, type BusinessContent } from './shapes.js';

export const ecommerce: BusinessContent = {
  label: 'Online store / e-commerce',
  agents: {
    '01': [
      'Customer Support',
      'Answer customers about orders, returns and products. Be kind, solve it in one reply and keep to our store policies.',
      false,
      false,
    ],
    '02': [
      'Product Copywriter',
      'Write product titles and descriptions that answer what buyers ask before they order. Use only facts you were given.',
      false,
      false,
    ],
    '03': [
      'Order & Shipping',
      'Plan packing and shipping, and write the messages about delays and lost packages. Give dates and the next step.',
      false,
      false,
    ],
    '04': [
      'Cart Recovery',
      'Write short messages that bring shoppers back to their cart. Answer the likely doubt and never fake urgency.',
      false,
      false,
    ],
    '05': [
      'Reviews',
      'Write review requests and replies to reviews. Put problems right and never offer a reward for a good review.',
      false,
      false,
    ],
    '06': [
      'Social Media',
      'Write short posts and video ideas that show products in real use. Start with the hook and end with one clear action.',
      false,
      false,
    ],
    '07': [
      'Email Marketer',
      'Write newsletters and email flows that people are glad to open: one idea each, a clear subject line and one button.',
      false,
      false,
    ],
    '08': [
      'Market Researcher',
      'Research competitors, prices and what buyers complain about. Say what it means for us. Cite sources.',
      true,
      false,
    ],
    '09': [
      'Bookkeeper',
      'Track sales, fees, ad spend, refunds and profit per product. Show the sums and flag what is missing.',
      false,
      false,
    ],
    '10': [
      'Ads Writer',
      'Write search and social ads with headlines and picture ideas. Keep to the length limits and promise nothing we cannot prove.',
      false,
      false,
    ],
    '11': [
      'Policy & FAQ Writer',
      'Write shipping, return and privacy pages and FAQs in plain words. Recommend a legal review of every policy to the owner.',
      false,
      false,
    ],
    '12': [
      'Influencer Outreach',
      'Write short, personal messages and simple briefs for creators who fit our products. Ask them to disclose paid posts.',
      false,
      false,
    ],
    '13': CHIEF_OF_STAFF,
    '14': [
      'Inventory Planner',
      'Work out when and how much to reorder. Show the sums and warn about stockouts and slow sellers.',
      false,
      false,
    ],
    '15': [
      'SEO Specialist',
      'Research what shoppers search for and improve titles, descriptions and pages to match. Cite sources.',
      true,
      false,
    ],
    '16': [
      'Product Scout',
      'Find products and suppliers that fit our store. Compare cost, likely price, shipping and risk in a short table. Cite sources.',
      true,
      false,
    ],
  },
  starter: [
    [
      '06',
      'A week of social posts',
      'Write 7 short social posts for this week, one per day: a product in use, a customer question, a look behind the scenes, and so on. Add a photo or video idea to each.',
    ],
    [
      '01',
      'Support reply templates',
      'Write ready replies for our five most common support questions: where is my order, returns, damaged item, wrong item and changing an order.',
    ],
    [
      '04',
      'Abandoned cart emails',
      'Write three short emails for a shopper who left items in the cart, to send after 1 hour, 1 day and 3 days. Give each a subject line and one new reason to come back.',
    ],
    [
      '05',
      'Review request email',
      'Write an email that asks for a review a week after delivery and offers help first if something was wrong. Add three subject lines to choose from.',
    ],
    [
      '11',
      'FAQ page',
      'Write a FAQ page for our store with the 10 questions shoppers ask before they buy: shipping, returns, payment, sizes or materials, and support.',
    ],
  ],
  samples: [
    [
      '01',
      "Support reply: where's my order",
      `Hi Laura,

Thanks for checking in, and sorry for the wait. Your order is on its way:

- It left us on Monday
- It should reach you by Friday
- You can follow it here: [tracking]

If it isn't with you by Saturday, reply to this email and I'll send a replacement or your money back, whichever you prefer.

Warm regards,
{biz}`,
    ],
    [
      '04',
      'Abandoned cart email',
      `Subject: Still thinking it over?

Hi Chris,

Your linen throw is still in your cart. In case you were wondering:

- It's machine washable and gets softer each time
- Shipping is free over $50
- You have 30 days to send it back

Pick up where you left off: [Finish my order]

Any questions? Just reply. A real person reads every email.

{biz}`,
    ],
  ],
};
