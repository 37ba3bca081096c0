import { expect, test } from 'vitest';
import { documentName } from './document_name.js';

test.each([
  ['**Subject:** Your porch is ready\n\nDear Maria,\n\nit is.', 'Your porch is ready'],
  ['**Subject: Your porch is ready**\n\nDear Maria,\n\nit is.', 'Your porch is ready'],
  ['Subject: Re: late order\n\nHi Sam,', 'Late order'],
  ['Ämne: Din tid på måndag\n\nHej Eva,\n\nvälkommen.', 'Din tid på måndag'],
  ['Assunto: Leite azedo\n\nOlá, Rui!\n\nChegou azedo.', 'Leite azedo'],
  ['Umeå 2027-01-04\n\n**Ärende:** Röntgen av axel\n\nHej Håkan,', 'Röntgen av axel'],
  ['Good morning Mr. Lee,\n\nit is ready.', 'Message to Mr. Lee'],
  ['1. Call Ann\n2. Ship it', 'Call Ann'],
  [
    'Small planters sell for $9 to $16, most of them for about $12 [1][2]',
    'Small planters sell for $9 to $16, most of them for about',
  ],
  ['Brightline\n\nDear Maria Lopez,\n\nit is ready.', 'Message to Maria Lopez'],
  ['Hi there!\n\nIt is ready.', 'Message'],
  ['Angebot Nr. 12\n\nSehr geehrte Damen und Herren,\n\nhier ist es.', 'Angebot Nr. 12'],
  ["Hi Ann, here's the quote\n\nIt is $900.", 'Message to Ann'],
  ['# Estimate: front porch\n\nTotal: $900', 'Estimate - front porch'],
  ['**Public reply:**\nHi Ray,\nwe are sorry.', 'Public reply'],
  ['**Invoice 1042**\nBill to: Maria', 'Invoice 1042'],
  ['Spring is here! Book your deck cleaning.', 'Spring is here'],
  ['**Title**\nOak desk organizer\n\n**Description**\nA tidy desk.', 'Oak desk organizer'],
  ['Etsy listing\n\nTitle (18 of 140 characters):\nOak desk organizer', 'Oak desk organizer'],
  ['**Title:** Oak desk organizer', 'Oak desk organizer'],
  ['Title deeds\n\nThe buyer gets them.', 'Title deeds'],
  ['| a | b |\n| --- | --- |\n| 1 | 2 |', 'Document'],
  ['```html\n<div>Free shipping</div>\n```', 'Document'],
  ['<div>Free shipping</div>', 'Document'],
])('%j is called %j', (work, name) => {
  expect(documentName(work)).toBe(name);
});

test.each([
  ['**Brightline**\nSpringfield\n\nMaria Lopez\n\n# Estimate 118\n\nTotal: $900', 'Estimate 118'],
  ['# BRIGHTLINE\n\n**Estimate 118**\n\nTotal: $900', 'Estimate 118'],
  ['**Brightline**\n\nDear Maria Lopez,\n\nit is ready.', 'Message to Maria Lopez'],
  ['# Brightline\n\nDear Ann,\n\nit is ready.\n\n**What happens next**', 'Message to Ann'],
  ['**Brightline**\nINVOICE 2231\n\n**Total due: $480**', 'INVOICE 2231'],
  ['# Brightline\n\n**Estimate prepared for:** Ann\n\n## Scope', 'Estimate prepared for - Ann'],
  ['# Brightline\n\n**Angebot für Ann**\n\nHallo Ann,', 'Angebot für Ann'],
  ['Brightline\nKassel\n\n**Rechnung Nr. 12**\n\nHallo Ann,', 'Rechnung Nr. 12'],
  ['Brightline\nLyon\n\nFacture 2027-004\n\nClient : Ann', 'Facture 2027-004'],
  ['# Brightline\n\n## Deck Repair and Stain Estimate\n\nDear Ann,', 'Deck Repair and Stain Estimate'],
  ['# Brightline\n\n## Five winter tips\n\nDrain the pipes.', 'Five winter tips'],
  ['# Brightline\n\nDear Ann,\n\nit is ready.\n\n**How to pay this invoice**', 'Message to Ann'],
  ['# Brightline\n\n## Our services\n\nDecks.\n\n## Request your free quote today', 'Our services'],
  ['# Brightline\n\nDrain the pipes.\n\n## Terms and conditions', 'Brightline'],
  ['# Brightline\n\n## Winter offer\n\nAsk for a quote.\n\n**Call for a free estimate!**', 'Winter offer'],
])('%j under the letterhead of Brightline is called %j', (work, name) => {
  expect(documentName(work, 'Brightline')).toBe(name);
});
