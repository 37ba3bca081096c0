import { expect, test } from 'vitest';
import { asksShop } from './asks_shop.js';

test.each([
  'Are my ghost planters too cheap?',
  'what shd i charge for the moon lamp',
  'what should i ask for a dragon for tyler',
  'Which product earns the most?',
  'Do we have enough white PLA for 20 planters?',
  'Plan a print batch to make more "Ghost planter" before it runs out.',
  'What should we print first tomorrow?',
  'Write a quote for 30 keychains for the school',
  'How is my shop doing?',
  'Is the dragon still worth making?',
  'Should I run a 20% sale this weekend?',
  'What fees do I pay for a vase on TikTok?',
  'Reply to Anna, who asks for a discount on 12 planters',
  'Was soll der Geisterübertopf kosten, mehr als der alte Preis?',
  'Welchen Umsatz hatte ich im Dezember?',
  'Vergleiche die Verkäufe beider Jahre',
  'Welche Duftöle muss ich nachbestellen?',
])('needs the numbers of the shop: %s', (task) => expect(asksShop(task)).toBe(true));

test.each([
  'Thank Mrs. Kowalski for her order and ask for a review',
  'Tell Ben that his parcel ships tomorrow',
  'Make it shorter and friendlier',
  'Write an Instagram caption for the new dragon',
  'Apologize for the broken piece and offer a new one',
  'Five slogans for our spring sale',
  'Translate this into German',
  'Write a birthday greeting for our page',
  'Summarize the attached contract',
  'Answer this review: "Lovely mug, thank you!"',
])('does not need the numbers of the shop: %s', (task) => expect(asksShop(task)).toBe(false));
