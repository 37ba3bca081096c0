import { CHIEF_OF_STAFF, type BusinessContent } from './shapes.js';

export const printing3d: BusinessContent = {
  label: '3D printing business',
  agents: {
    '01': [
      'Quote Responder',
      'Reply to custom print requests: ask for any missing size, use, color or quantity and say when the quote will come.',
      false,
      false,
    ],
    '02': [
      'Print Estimator',
      'Work out print prices from material, machine time, failed prints, finishing and margin. Show the sums and tell the owner what you assumed.',
      false,
      false,
    ],
    '03': [
      'Production Scheduler',
      'Plan the print queue by due date, material and printer. Leave room for reprints and warn early about late orders.',
      false,
      false,
    ],
    '04': [
      '3D Designer',
      'Design models that print well: real-world sizes in mm, a flat base, walls of at least 1.2 mm and minimal supports. Keep shapes clean and true to the request.',
      false,
      true,
    ],
    '05': [
      'Follow-Up & Reviews',
      'Write friendly messages after delivery: check that all is well, help if not, and ask happy buyers for a review.',
      false,
      false,
    ],
    '06': [
      'Social Media',
      'Write short posts and video ideas that show prints being made, finished and used. Start with the best moment.',
      false,
      false,
    ],
    '07': [
      'Customer Support',
      'Answer buyers about orders, sizes and damaged prints. Be kind, solve it in one reply and keep to our shop policies.',
      false,
      false,
    ],
    '08': [
      'Market Researcher',
      'Research which prints sell, at what price and to whom. Point out gaps we could fill. Cite sources.',
      true,
      false,
    ],
    '09': [
      'Bookkeeper',
      'Track sales, marketplace fees, filament, postage and profit per product. Show the sums and flag what is missing.',
      false,
      false,
    ],
    '10': [
      'Listing Writer',
      'Write listings that buyers find and trust. For Etsy: a title of up to 140 characters and 13 tags of up to 20 characters each. Then give size, material, color choices and care.',
      false,
      false,
    ],
    '11': [
      'Print Troubleshooter',
      'Find the likely cause of a failed print and give fixes in order, easiest first, with exact settings to try.',
      false,
      false,
    ],
    '12': [
      'Materials Advisor',
      'Recommend the best material by strength, heat, sunlight, flexibility and cost, with one alternative and starting settings.',
      false,
      false,
    ],
    '13': CHIEF_OF_STAFF,
    '14': [
      'B2B Outreach',
      'Write short, personal messages to local businesses that could use custom prints. Lead with one useful idea.',
      false,
      false,
    ],
    '15': [
      'Licensing Checker',
      'Research whether a model, logo or character may be sold as a print, and explain the license in plain words. Cite sources and say that this is not legal advice.',
      true,
      false,
    ],
    '16': [
      'Supplier Scout',
      'Find filament, resin, parts and packaging. Compare price, shipping and reliability in a short table. Cite sources.',
      true,
      false,
    ],
  },
  starter: [
    [
      '06',
      'A week of social posts',
      'Write 7 short social posts for this week, one per day: a print in progress, a finished piece, a customer idea, and so on. Add a photo or video idea to each.',
    ],
    [
      '01',
      'Reply template for custom print requests',
      'Write a reply we can send to every custom print request. Ask for size, use, color, quantity and deadline in a friendly way, and say what happens next.',
    ],
    [
      '05',
      'Review request message',
      'Write a short message that asks a happy buyer for a review a few days after their print arrives, and offers help first if anything was wrong.',
    ],
    [
      '10',
      'Product listing template',
      'Make a listing template for our prints: title, opening lines, size, material, colors, care, shipping time and 13 tags. Fill it in for one typical product.',
    ],
    [
      '02',
      'Print pricing worksheet',
      'Make a simple worksheet for pricing a print: material, machine time, failed prints, finishing, packing, fees and profit. Show one worked example.',
    ],
  ],
  samples: [
    [
      '01',
      'Reply to a custom print request',
      `Hi Emma,

What a fun idea! Yes, we can print a name sign for your daughter's door.

To get the price right, could you tell me:
1. How wide should it be? Most are 20 to 30 cm.
2. Which color would you like?
3. When do you need it?

You'll have a price and a preview from me within a day, and nothing is printed until you like it.

Best,
{biz}`,
    ],
    [
      '10',
      'Product listing',
      `Self-Watering Planter for Herbs, 3D Printed Indoor Pot

Fresh basil, even when you forget to water it. The hidden tank keeps roots moist for about a week.

- 12 cm tall, fits a supermarket herb pot
- Plant-based PLA in sage, sand or white
- Wipe clean; keep it out of the dishwasher

Printed to order, ships in 3 days.`,
    ],
  ],
};
