/**
 * Encodes and decodes buyer links and buyer codes. The page, the back end and the buyer page on the web site all run
 * this module, so that they agree on every byte.
 */
export { CODE_ERR, ERR, FONTS, LIM, ROLES, SHAPES, VERSION } from './tables.js';
export {
  b64dec,
  b64enc,
  badChars,
  charOk,
  cleanStr,
  contrast,
  crc10,
  escText,
  hash20,
  nbits,
  normText,
  unescText,
} from './text.js';
export { checkOffer, fromHash, linkFor, newOfferId, packOffer, unpackOffer, wordsIn } from './offer_link.js';
export { pictured } from './words.js';
export type { PageDesign, PageOffer, TextBox } from './offer_link.js';
export {
  colorsOf,
  decodeCode,
  defaultChoice,
  describe,
  encodeCode,
  findCodes,
  withoutCodes,
} from './buyer_code.js';
export type { BuyerChoice, CodeFailure, Decoded } from './buyer_code.js';
