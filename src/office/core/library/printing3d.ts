/*
 * Builds the ready-made tasks of a 3D printing shop, grouped by desk, which LIBRARY offers under
 * the business type of the same name. A task() prompt can be sent as it stands, while a paste()
 * prompt ends with a line under which the owner adds their own text and sets needsInput. Where the
 * wording lives in shapes.js, reviews() and cos() get only the phrases that differ for this shop.
 * All of this runs once, while the module loads, and cos() reads the agents of the template at
 * that moment, so an import cycle between the two modules could break loading. The template is
 * imported as team because both modules export the same name.
 */
import { cos, etsyTags, FOR_OWNER, paste, reviews, task, type Tasks } from './shapes.js';
import { printing3d as team } from '../templates/printing3d.js';

/**
 * Array order is button order. Keys stay quoted to keep the leading zero, and JavaScript lists
 * '10' to '16' before '01', so code that needs desk order sorts them, as teammates() does. Tasks
 * accepts any string key, so a missing or mistyped desk passes the compiler and fails only in the
 * library test. That test also fixes the counts: desk '03' has three tasks, two of them from
 * paste(), hence 32 in COUNTS. A paste() prompt must contain " below" and a task() prompt must
 * not. Rewording an opening can cost money, because "Research", "Find" or "Check whether" at the
 * start sets off a web look-up.
 */
export const printing3d: Tasks = {
  '01': [
    paste(
      'Reply to a custom request',
      "the customer's message",
      'Reply to the custom print request below. Repeat the idea in one sentence, ask only for what is missing (size, use, color, quantity, deadline) and say when the price and a preview will come.',
    ),
    paste(
      'Send a quote',
      'the print details and price',
      'Write the message that goes with the quote below: what they get, size, material, color, price with shipping, delivery date and how to say yes. Mention one cheaper change if there is one.',
    ),
    paste(
      'Say no to a request',
      "the customer's message",
      "Write a kind reply to the request below that we can't take on, for example because of its size, safety, material or someone else's rights. Give the reason in one sentence and offer something we can print instead.",
    ),
    task(
      'Order form for custom prints',
      'Write a short order form for custom prints: what it is for, size in mm with a tip on how to measure, color, material, quantity, deadline, and a photo or 3D file. Add one line of help to each question.',
    ),
  ],
  '02': [
    paste(
      'Price a print',
      'the weight, print time and material',
      'Work out the price of the print below from material, machine time, failed prints, finishing, packing, marketplace fees and profit. Show the sums, then give a lowest, a fair and a rush price.',
    ),
    paste(
      'Price a batch order',
      'the print details and quantity',
      'Work out the price per piece of the batch order below for its quantity and for double that. Count pieces per plate, total printer hours, reprints and packing, and give the earliest safe delivery date.',
    ),
    paste(
      'Check my prices',
      'the products with price, weight and print time',
      'Check the prices below. Work out what we keep per piece and per printer hour, mark products that lose money, and suggest which prices to raise first and by how much.',
    ),
    task(
      'Cost per printer hour',
      'Make a worksheet that finds what one hour of printing costs us: the printer and its lifetime, spare parts, power, upkeep and idle time. Fill it in for a typical desktop printer and mark what to replace with our numbers.',
    ),
  ],
  '03': [
    paste(
      'Plan the print queue',
      'the open orders',
      'Plan the print queue for the orders below. Sort by due date, group colors and materials to save changes, put long prints overnight and keep a tenth of the time free for reprints. Mark orders at risk.',
    ),
    paste(
      'Tell a buyer it runs late',
      'the order details',
      'Write a message to the buyer of the late order below: the new date, the reason in a few words and a choice between waiting, another color that is ready sooner, or a refund.',
    ),
    task(
      'Printer upkeep plan',
      'Make an upkeep plan for our printers, split into before each print, weekly, monthly and every 500 hours. Give each task its minutes and the sign that tells us it is overdue.',
    ),
  ],
  '04': [
    paste(
      'Design from a description',
      'the description with sizes in mm',
      'Design a model from the description below. Keep the given sizes exactly, give it a flat base and walls of at least 1.2 mm, and shape it so that it prints with few or no supports.',
    ),
    paste(
      'Holder for an object',
      'the object and its sizes in mm',
      'Design a holder for the object below. Leave 0.5 mm of room on every side, round the outer edges, keep the walls at least 2 mm thick and give it a flat base so that it prints without supports.',
    ),
    paste(
      'Standing name sign',
      'the name',
      'Design a standing sign with the name below in thick, joined letters on a flat base. Make it 180 mm wide and 12 mm deep, with no thin strokes that could break.',
    ),
    task(
      'Phone stand',
      'Design a phone stand in one piece that we can sell: 80 mm wide, leaning back slightly, with a 14 mm slot for a phone in its case and an opening for the charging cable. It must stand firmly and print without supports.',
    ),
  ],
  '05': [
    ...reviews({
      thing: 'one of our prints',
      sites: 'Etsy, Google or our shop',
      who: 'buyer',
      askOn: 'the shop where they bought it',
      when: 'five days after the print arrives',
    }),
    task(
      'Bring buyers back',
      'Write a short message for buyers two months after their order. Ask how the print is holding up, suggest one thing that goes with it and say how to order it in another size or color.',
    ),
  ],
  '06': [
    paste(
      'Post about a print',
      'the print and its story',
      'Write a social post about the print below: what the customer needed, how it was made and how it is used now. Add a first line that stops people, a photo idea and five hashtags.',
    ),
    task(
      'A month of post ideas',
      'Plan 12 social posts for this month, three a week: prints in progress, finished orders, failed prints that taught us something, and questions to followers. Give each one a first line and a photo or video idea.',
    ),
    task(
      'Time-lapse video script',
      'Write a script for a 20-second vertical video that turns a print time-lapse into a small story: the hook in the first two seconds, text on screen, the finished print in use and a caption.',
    ),
    task(
      'Why custom prints cost more',
      'Write a friendly post that shows what goes into a custom print (design, test prints, hours of printing, finishing), so that people see why it costs more than a mass-made piece. No complaining.',
    ),
  ],
  '07': [
    paste(
      'Answer a buyer',
      "the buyer's message",
      'Answer the buyer below. Solve it in one reply if possible: answer each question, give a date or a size where it helps, and say what we do next.',
    ),
    paste(
      'Sort out a broken print',
      "the buyer's message",
      `Write a reply about the broken or wrong print below. Apologize, ask for a photo if there is none and offer a reprint or a refund. ${FOR_OWNER} say how to pack or print it better next time.`,
    ),
    task(
      'Policy for custom orders',
      'Write a short policy for custom prints: previews, changes, production time, small layer lines and color differences, returns and damaged packages. Fair to both sides and easy to read.',
    ),
    task(
      'Care card for the package',
      'Write a small care card to put in every package: keep away from heat and hot cars, how to clean it, sunlight, what it is not made for, and how to reach us. Under 80 words.',
    ),
  ],
  '08': [
    paste(
      'Check a product idea',
      'the product idea',
      'Research whether the product idea below is worth printing. Look at similar listings, prices, reviews and how crowded it is, then give a clear yes, no or change it, with a price to start at.',
    ),
    task(
      'Find prints that sell',
      'Research ten kinds of 3D-printed products that sell well now and that a small shop may design itself. For each, give the usual price, a rough print time, who buys it and how we could make ours better.',
    ),
    task(
      'Ideas for the next season',
      'Research what people buy as gifts and decorations for the next two seasons. Suggest eight prints of our own design with price, print time and the date by which each should be listed.',
    ),
  ],
  '09': [
    paste(
      'Profit per product',
      'the products with price, costs and sales',
      'Work out the profit of each product below after material, machine time, fees, packing and postage. Rank them by profit per printer hour and say what to push, change or drop.',
    ),
    paste(
      'Monthly money summary',
      "this month's sales and expenses",
      'Sum up the month below on one page: sales, fees, filament, postage, other costs and profit. Compare it with last month if the numbers are there, and list missing receipts.',
    ),
    task(
      'Simple bookkeeping table',
      'Design a simple table for our books with the columns we need for orders, filament, spare parts, fees and postage. Add three example rows, the sums to use and what to save for the accountant.',
    ),
  ],
  '10': [
    etsyTags(),
    paste(
      'Full product listing',
      'the product details',
      'Write a full listing for the product below: title, two opening lines, size in mm and inches, material, colors, what is included, care, production time and three common questions with answers.',
    ),
    paste(
      'Improve a listing',
      'the listing',
      `Improve the listing below: rewrite the title and text so that size, use and delivery are clear at a glance. ${FOR_OWNER} say in a few bullet points what could stop a buyer now.`,
    ),
    task(
      'Photo list for a listing',
      'Make a list of eight photos for a typical listing of ours: main picture, size next to a hand, close-up, in use, colors, package and so on. Say how to take each one with a phone at a window.',
    ),
  ],
  '11': [
    paste(
      'Fix a failed print',
      'what happened, the printer, material and settings',
      'Find out why the print below failed. Name the most likely cause, then give up to five fixes, easiest first, with the exact setting to change and how to tell that it worked.',
    ),
    paste(
      'Check my slicer settings',
      'the settings and what you print',
      'Check the slicer settings below for the printer, material and part. List what to change with the new value and the reason, and say which settings are fine as they are.',
    ),
    task(
      'First layer checklist',
      'Make a one-page checklist for a perfect first layer: clean plate, level, height, temperatures and speed, with what too high, too low and just right look like.',
    ),
    task(
      'Print fault wall chart',
      'Make a wall chart of the ten most common print faults, such as stringing, warping and shifted layers. For each, say how to recognize it and give the first two fixes with values for PLA and PETG.',
    ),
  ],
  '12': [
    paste(
      'Pick the right material',
      'what the print is for',
      'Recommend a material for the print below. Think of strength, heat, sun, water, flexing, looks and cost. Give one best choice, one cheaper choice, starting settings and what to warn the customer about.',
    ),
    task(
      'Material guide for buyers',
      'Write a short guide that helps buyers choose between our materials: look, feel, strength, heat and outdoor use, with one example product each. No technical terms.',
    ),
    task(
      'Filament storage guide',
      'Make a guide to storing and drying filament: how to spot damp filament, drying temperature and hours for PLA, PETG, TPU, ABS and nylon, and a cheap storage setup for a small shop.',
    ),
  ],
  '13': cos({
    team,
    metrics: 'orders, sales, printer hours used, failed prints, late orders and reviews',
    example: 'new listings to the Listing Writer and offers to local firms to B2B Outreach',
    more: 'more orders with a good profit per printer hour',
  }),
  '14': [
    paste(
      'First message to a company',
      'the company and what it does',
      'Write a first email to the company below. Open with one useful idea for something we could print for them, say why it would help and ask one easy question. Under 120 words, with a subject line.',
    ),
    task(
      'Local businesses to contact',
      'List 15 kinds of local businesses that could use custom prints, such as workshops, cafes, dentists and event planners. Give each one product idea, who to ask for and a first line to open with.',
    ),
    task(
      'Two follow-up emails',
      'Write two follow-ups for a business that did not answer our first email, for one week and three weeks later. Each brings a new idea or example and makes it easy to say no.',
    ),
    task(
      'One-page offer for businesses',
      'Write a one-page offer for business customers: what we print, small batches, materials, usual delivery time, how a project runs, example prices and how to get a free sample.',
    ),
  ],
  '15': [
    paste(
      "Check a model's license",
      "the model's link or license text",
      'Check whether we may sell prints of the model below. Say yes, no or ask first, then give the terms that matter, the credit we owe and what to ask the designer. Add that this is not legal advice.',
    ),
    task(
      'Model licenses in plain words',
      'Research the licenses most often found on 3D model sites. Make a table: may we sell prints, may we change the model, must we name the designer. Add that this is not legal advice.',
    ),
    task(
      'Brands, logos and characters',
      'Research what a small print shop should watch for with brand names, logos, team crests and film or game characters. Give a list of what is safe, what needs permission and what to tell customers who ask. Add that this is not legal advice.',
    ),
  ],
  '16': [
    paste(
      'Compare filament prices',
      'the materials, colors and amounts',
      'Find good sellers for the filament below. Compare price per kilo with shipping, delivery time, bulk discounts and how even the color and quality are, and say what you would order where.',
    ),
    task(
      'Packaging for fragile prints',
      'Find packaging that keeps fragile prints safe in the mail: boxes, padding and labels in three usual sizes. Compare price per package and minimum order, and suggest one set to start with.',
    ),
    task(
      'Spare parts to keep ready',
      'Make a list of spare parts a small print shop should have on the shelf, such as nozzles, build plates, belts and fans. Give usual prices, how many to keep and where to buy them quickly.',
    ),
  ],
};
