import type { BusinessType } from '../../core/state.js';
import type { AboutField } from './fields.js';

type Examples = Record<AboutField['name'], string>;

const PLAIN = 'Friendly and plain, no jargon, short sentences';

/** Placeholders for the empty form, one set for each kind of business. */
export const EXAMPLES: Readonly<Record<BusinessType, Examples>> = {
  contractor: {
    about:
      'Kitchen and bathroom remodels for homeowners in and around Springfield. Family-run since 2009, licensed and insured.',
    services:
      'Bathroom remodel: $12,000–$25,000\nKitchen remodel: $25,000–$60,000\nTile work: $18–$30 per sq ft\nFree estimates',
    area: 'Springfield and 25 miles around',
    hours: 'Mon–Fri 8–5, Saturday by appointment',
    contact: 'Call or text (555) 010-0142, or book at brightline.example/estimate',
    tone: PLAIN,
    faq: 'How long does a bathroom take? About 3 weeks.\nDo you pull the permits? Yes, it is included.',
    facts:
      'Deposit: 20% to book, balance when done.\nWarranty: 2 years on labor.\nWe clean up every day before we leave.',
    avoid: 'Exact finish dates, discounts, or prices before we have seen the job',
  },
  printing3d: {
    about:
      'Personalized 3D prints for gifts and parties: name keychains, cake toppers and photo lamps. Two printers, one person, made to order.',
    services:
      'Name keychain: $9.50\nCake topper with name: $14\nPhoto moon lamp: $39\nCustom prints from $25, design included',
    area: 'All of the US; pickup in Springfield',
    hours: 'Messages answered Mon–Sat, 9–6',
    contact: 'Message me on Etsy, or hello@brightline.example',
    tone: PLAIN,
    faq: 'How soon does it ship? In 2 to 3 days.\nCan I have another color? Yes, pick one of 12.',
    facts:
      'Shipping: $4.90, free from $35.\nMade of PLA: keep it out of hot cars.\nBroken on the way? A new one, free.',
    avoid: 'Delivery before a holiday, food-safe prints, or characters from films and games',
  },
  realestate: {
    about:
      'Homes for first-time buyers and growing families in Springfield. Two agents, 14 years in the area.',
    services:
      'Selling: 2.5% commission, photos and staging advice included\nBuying: free first meeting\nHome value report: free',
    area: 'Springfield, Oak Hill and Riverside',
    hours: 'Mon–Sat 9–7, showings on Sunday by appointment',
    contact: 'Call or text (555) 010-0142, or book at brightline.example/visit',
    tone: PLAIN,
    faq: 'How long does a sale take? Usually 30 to 45 days after an offer.\nDo I need a pre-approval? Yes, before we visit homes.',
    facts:
      'Open houses: Sunday 1–4.\nOffers are answered within 24 hours.\nWe work with three local lenders.',
    avoid: 'Promises about future prices, who lives in a neighborhood, or legal and tax advice',
  },
  ecommerce: {
    about:
      'Handmade soy candles and gift boxes, sold on our own website and on Etsy. Poured in Springfield since 2018.',
    services: 'Candle, 8 oz: $18\nCandle, 12 oz: $26\nGift box with 3 candles: $49\nRefill: $12',
    area: 'The US and Canada',
    hours: 'Orders any time; messages answered Mon–Fri, 9–5',
    contact: 'hello@brightline.example, or the chat on our website',
    tone: PLAIN,
    faq: 'When does it ship? Within 2 working days.\nCan I return it? Yes, unused, within 30 days.',
    facts:
      'Shipping: $5.90, free from $50.\nBurn time: 40 hours (8 oz).\nBroken on the way? We send a new one.',
    avoid: 'Health claims, discounts that are not on the website, or delivery on an exact day',
  },
  agency: {
    about: 'Websites and online ads for local shops and restaurants. A team of four in Springfield.',
    services:
      'Website: from $2,500\nOnline ads: $600 a month\nSocial media: $450 a month\nFree 30-minute first call',
    area: 'Anywhere in the US, by video call',
    hours: 'Mon–Fri 9–5',
    contact: 'Book a call at brightline.example/call, or (555) 010-0142',
    tone: PLAIN,
    faq: 'How long does a website take? 4 to 6 weeks.\nWho owns it? You do, from the first day.',
    facts:
      'Half to start, half when it goes live.\nTwo rounds of changes included.\nAds can be stopped every month.',
    avoid: 'A place on the first page of search results, exact sales figures, or names of other clients',
  },
};
