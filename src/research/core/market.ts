import { rule } from '../../base/core/markets.js';
import { cleanText } from './clean.js';

/** Returns questions about a product's prices and demand, or none if the product has no usable name. */
export function marketQuestions(product: unknown, place: unknown): string[] {
  const name = cleanText(product, 120)
    .replace(/[\s"]+/g, ' ')
    .trim();
  if (name.length < 3 || !/\p{L}/u.test(name)) return [];
  const market = rule(place).name;
  return [
    `What do sellers charge for "${name}" on ${market} and similar marketplaces right now? Give a low, typical and high price, and what makes the price higher.`,
    `What do buyers look for in "${name}" on ${market}: popular styles, sizes, colors and the words used in listing titles?`,
  ];
}
