import type { InboxItem } from '../../src/office/core/state.js';

/** The texts in the sample office's Inbox, newest first. `ago` is their age in hours. */
export const RESULTS: (Partial<InboxItem> & { id: string; task: string; text: string; ago: number })[] = [
  {
    id: '13',
    ago: 1.5,
    task: 'Plan my day: what should I do first, and who on the team takes what?',
    cost: 0.012,
    text: `Three things come first today:

1. Ship the Keller order before noon. The 12 coasters are printed and sanded. Pack them in the medium box; the courier comes at 1 PM.
2. Answer the school's request for 40 medals. They asked on Friday. The Quote Responder has a draft ready in your inbox.
3. Start the vase for Saturday's market. It takes 9 hours, so it has to be on printer 2 by 3 PM.

## For the team

- Print Estimator: price 40 medals in gold silk PLA, with and without ribbon.
- Social Media: one short clip of the vase coming off the plate.
- Bookkeeper: enter last week's filament receipt (two rolls, still missing).

## Can wait
The new shop banner and the resin trial. Nothing is lost if they move to next week.`,
  },
  {
    id: '01',
    ago: 3,
    task: 'Reply to this request: "Hi, could you print 40 medals for our school sports day? About 6 cm, with our logo. How much and how fast? Thanks, Dana"',
    cost: 0.021,
    text: `Hi Dana,

Sports day medals are a favorite of ours, and 40 is no problem.

To give you an exact price I need two things:
- your logo as a picture or PDF (a photo of the school badge works too)
- the date you need them in your hands

You can choose gold, silver or bronze, or some of each. Ribbons can come with them, so that they're ready to hang.

Send me those two and you'll have a price and a preview tomorrow. Printing takes about four working days after you say yes.

Warm regards,
Mia
Maple Street Prints`,
    first: `Hello Dana,

Thank you for your inquiry about 40 medals. Please send your logo and the date of the event, and we will prepare a quote. Printing takes about four working days.

Kind regards,
Maple Street Prints`,
    turns: [
      {
        ask: 'Make it warmer, and mention that ribbons are possible.',
        answer: '',
        at: 0,
        cost: 0.009,
      },
    ],
  },
  {
    id: '10',
    ago: 22,
    task: 'Write the Etsy listing for the new twisted vase, 15 cm, in terracotta.',
    status: 'approved',
    cost: 0.018,
    text: `Title
Twisted Vase for Dried Flowers, 15 cm, Terracotta, 3D Printed, Modern Home Decor, Housewarming Gift

Description
A small vase with a big twist. Nine flat sides turn as they rise, so the light changes with every step you take around it.

- 15 cm tall, 9 cm wide
- Plant-based PLA in warm, matte terracotta
- Made to order in our workshop on Maple Street

Made for dried and artificial flowers. It isn't watertight: for fresh stems, put a small glass tube inside.

Tags
twisted vase, dried flower vase, terracotta vase, 3d printed vase, modern vase, geometric vase, pampas vase, boho decor, shelf decor, housewarming gift, small vase, table decor, minimalist vase`,
  },
  {
    id: '08',
    ago: 25,
    task: 'Which small home decor prints sell best before spring, and at what price?',
    error: true,
    text: "Claude is overloaded right now (error 529). Pelmora tried 4 times. This is on Claude's side: try again in a few minutes, or switch this agent to another AI in the Team tab.",
  },
  {
    id: '02',
    ago: 47,
    task: 'Price 40 medals, 6 cm, gold silk PLA, with ribbons. Show the sums.',
    files: ['filament-prices.csv'],
    cost: 0.016,
    text: `40 medals with ribbons: $196, or $4.90 each

- Material: 40 × 14 g = 560 g of gold silk at $26 a kilo: $14.56
- Machine time: 17 hours at $1.50: $25.50
- Failed prints (5 %): $2.00
- Finishing: 2 hours at $25: $50.00
- Ribbons: 40 × $0.55: $22.00
- Packing: $6.00

**Cost: $120.06.** With a margin of 39 % the price is $196.

Without ribbons: $162.

## Assumptions
- Four medals fit on a plate, in a single color.
- The logo needs no redrawing. If it does, add $20.`,
  },
  {
    id: '05',
    ago: 50,
    task: 'Ask Mr. Keller for a review. He ordered 12 slate-look coasters.',
    status: 'approved',
    cost: 0.006,
    text: `Hi Mr. Keller,

I hope the coasters have found their place on your table. If anything isn't right, just reply and I'll fix it.

If you like them, would you leave us a short review? Two sentences are plenty, and they help other people find our little shop: [review link]

Thank you for ordering from us,
Mia, Maple Street Prints`,
  },
  {
    id: '06',
    ago: 74,
    task: 'Write a week of social posts about the spring market.',
    status: 'approved',
    edited: true,
    cost: 0.022,
    text: `Monday
Guess what this will be. 9 hours to go. (Clip: the first layers of the vase)

Wednesday
Terracotta, without the kiln. Which color should we print next: sage or sand?

Thursday
Behind the scenes: the shelf of prints that went wrong. We keep them all, and yes, they have names.

Friday
Tomorrow! Spring market on the town square, 9 to 3. Bring a dried flower and try it in one of our vases.

Saturday
We're by the fountain. The first ten visitors get a mini planter.`,
  },
  {
    id: '11',
    ago: 98,
    task: 'My silk PLA prints have thin hairs between the parts. What should I change?',
    cost: 0.011,
    text: `Those hairs are stringing. Silk PLA does it more than plain PLA. Try these in order, one at a time:

1. **Dry the filament**: 6 hours at 45 °C. This solves it most often.
2. **Lower the nozzle by 10 °C**, to about 205 °C.
3. **Retract a little more**: 0.8 mm to 1.2 mm on a direct drive.
4. **Travel faster**: 200 mm/s or more.

Test with two small towers, 5 cm apart. It takes 12 minutes and shows each change at once.

For the hairs you already have: a quick pass with a heat gun, from 15 cm away.`,
  },
  {
    id: '09',
    ago: 122,
    task: 'Summarize last month: sales, fees, material and what is left.',
    files: ['orders.csv', 'receipts.pdf'],
    status: 'approved',
    cost: 0.034,
    text: `Last month in short:

- Sales: $1,842 from 61 orders
- Marketplace fees: $186
- Filament and parts: $214
- Postage: $297
- **Left before tax: $1,145**

Planters earned the most ($31 an hour of work), keychains the least ($9).

## Missing
- The receipt for two rolls of filament on the 18th
- Postage for order 1127`,
  },
];
