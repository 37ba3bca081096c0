/** What both sides of the Print watch share: every word, threshold and price. */
export * from './judge.js';
export * from './plan.js';
export * from './precheck.js';
export * from './spend.js';
export * from './verdict.js';
