export { testKey } from './perplexity_lookup.js';
