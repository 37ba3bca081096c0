export { checkMarket, writeListing, type Written } from './listing_job.js';
