/** The results of every web search. */
export const FOUND = [
  {
    url: 'https://www.example.com/guides/pricing-handmade-products',
    title: 'How to price handmade products',
    snippet: 'Most sellers charge two to four times their material cost and review prices twice a year.',
  },
  {
    url: 'https://shop-trends.example.org/2026/small-business-report',
    title: 'Small business report 2026',
    snippet: 'Buyers look for personalized gifts first, then for fast shipping; 38% order from a phone.',
  },
  {
    url: 'https://local.example.net/market-prices',
    title: 'What local customers pay',
    snippet: 'Typical prices run from $18 for simple pieces to $65 for made-to-order work.',
  },
];
