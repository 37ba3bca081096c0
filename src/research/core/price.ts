/** What one lookup usually costs, in US dollars. */
export const LOOKUP_USD = 0.01;
