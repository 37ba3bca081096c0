import type { Service } from './server.js';

const page = (title: string, text: string) => `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>body { font: 16px serif }</style></head>
<body><nav><a href="/website">Home</a> <a href="/website/about">About us</a> <a href="/website/prices">Prices</a> <a href="/website/contact">Contact</a>
<a href="/website/news">News</a></nav><h1>${title}</h1><p>${text}</p></body></html>`;

const PAGES: Record<string, string> = {
  '/': page(
    'Juniper &amp; Oak',
    'Personalized gifts in wood and 3D print, made by two people in Maple Falls. Every order starts with your idea and ends with a package you look forward to.',
  ),
  '/about': page(
    'About us',
    "We're Ada and Tom. We opened our workshop in 2021 and still pack every package ourselves.",
  ),
  '/prices': page(
    'Prices',
    'Name signs from $24. Desk organizers $38. Custom orders from $45. Orders leave us in three working days.',
  ),
  '/contact': page(
    'Contact',
    'Email hello@juniper-oak.example or call (555) 010-0142, Monday to Friday, 9 to 5.',
  ),
  '/news': page('News', 'Our stand at the winter market is open every Saturday in December.'),
};

/** Stands in for the website of a small business, from which Pelmora fills in the business profile. */
export const website: Service = {
  name: 'website',
  env: () => ({ PLM_TEST_LOCALSITE: '1' }),
  answer: ({ path }) =>
    PAGES[path || '/']
      ? { headers: { 'content-type': 'text/html; charset=utf-8' }, body: PAGES[path || '/'] }
      : { status: 404, headers: { 'content-type': 'text/html' }, body: page('Not found', 'No such page.') },
};
