export { checkMarket, writeListing } from './listing_job.js';
