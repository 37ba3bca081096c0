/** The rules for keywords and listings, for the page and the back end. Nothing here throws. */
export { RULES, rule, type MarketplaceRule } from '../../base/core/markets.js';
export { LIM } from './limits.js';
export { clean, cut, len, noLinks } from './plain_text.js';
export { checkTag, cleanTag, fillTags, tagList, type TagCheck } from './tags.js';
export { checkTitle, cleanTitle, type TitleCheck } from './titles.js';
export {
  cleanPhrase,
  FEW,
  parseCount,
  parseInsights,
  per100Text,
  rank,
  type InsightsRow,
  type RankedPhrase,
} from './insights.js';
export {
  cleanPrice,
  extractJSON,
  listingPrompt,
  listingText,
  parseListing,
  priceRange,
  type Listing,
  type PriceEstimate,
} from './listing.js';
