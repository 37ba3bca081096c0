const words = (all: string) => all.split(/\s+/);

/** What thanks, wishes, presents and the way to the buyer are told with, and no piece is. "qx" stands for a code. */
const TALK = new Set(
  words(`qx a about adorable advance always am amazing an and anniversary any appreciate appreciated are arrive arrives
  arriving as asap at awesome beaucoup beautiful bedankt been best bien birthday bless bought by can cannot cant care
  careful carefully christmas come comes customer customers cute dank danke day days dear deliver delivered delivery dir
  discount do doing doorbell e easter et eve evening ever everyone everything everywhere excited expedite fan fantastic
  fast favorite for forward fragile friends from get gets getting gift gifts give god going good gorgeous gracias
  grateful grazie great grüße halloween happy hard have having he hello help here hey hi him holidays hope hoping how
  hurry i idea if im in is it its ive just kind kindly leaving liebe lol look looking looks lot lovely luck mail may me
  merci merry mille morning much muchas my na need needed needs nice night none nope nothing obsessed of ok omg on order
  ordered ordering our package packaging packed party perfect perfectly
  please pls possible possibly present pretty quick quickly quite really receive receiving rush s safe
  safely schön schöne securely see seller she ship shipped shipping shop should shower so soon stay sturdy such super
  sure surprise thank thanks thanksgiving thankyou that the their them there these they think this thoughtful thrilled
  thx tiktok time to today ty tysm u und until up vacation very via video vielen want was way we wedding week weekend
  were when will wish wonderful woohoo work works would wrap wrapped xmas y yay yet you your`),
);
const PEOPLE =
  words(`mom mum mother dad father parents sister brother son daughter kids wife husband boyfriend girlfriend
  friend grandma grandpa grandmother grandfather grandson granddaughter niece nephew aunt uncle cousin teacher boss coworker
  family dog cat`).join('|');
const DAY =
  `(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:jan|feb|mar|apr|may|june?|july?|aug|sep|oct|nov|dec)[a-z]* \\d+|
  week|christmas|xmas|tomorrow|\\d+(?:st|nd|rd|th|[/.]\\d+))(?:st|nd|rd|th)?`.replace(/\s{2,}/g, '');
/** Phrases whose single words could mean a piece. */
const PHRASES = [
  `(?:my|our|his|her|a) (?:best |little |big )?(?:(?:${PEOPLE})(?:['’]?s)? ?)+`,
  `(?:by|before|until|on|for) (?:(?:next|this|the) )*(?:${DAY} ?)+\\b`,
  '(?:no|not|don.?t|without)\\b[^.,!?]{0,30} (?:hurry|rush|receipts?|invoice|prices?)',
  "love[sd]?(?! you\\b)|n/a|bubble wrap|can(?:no|['’]?)t wait|new year|many thanks|thanks again|take your time|(?:my )?code(?: is)?:? *qx",
  '(?:leave|put|drop|deliver|ring)\\b[^.,!?]{0,30} (?:door|porch|mailbox|garage|neighbou?r|desk|bell)',
].map((phrase) => new RegExp(`\\b${phrase}\\b`, 'gi'));
/** They choose a filament, and no other piece. */
const COLORS = new Set(
  words(`black white gray grey silver gold copper bronze red pink rose orange yellow beige brown tan green olive mint sage
  teal turquoise blue navy purple violet lilac lavender burgundy coral peach natural cream ivory clear transparent light dark
  pastel neon sky forest royal hot baby silk matte glossy metallic marble wood galaxy rainbow`),
);

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/['’]/g, '')
    .match(/\d+ ?[x×]\b|[x×] ?\d+|[\p{L}\p{N}][\p{L}\p{M}\p{N}]*|[-=]>|[→*]/gu) ?? [];

/** The text with "qx" for each of its codes, however they are spaced. */
function withoutCodes(text: string, codes: readonly string[]): string {
  if (text === '') return text;
  const loose = (code: string) => new RegExp(code.match(/[a-z\d]/gi)!.join('[^a-z\\d]*'), 'gi');
  return codes.reduce(
    (left, code) => left.replaceAll(left.includes(code) ? code : loose(code), ' qx '),
    text,
  );
}

/** What a text says beyond its codes and small talk: it may mean another piece. */
export function saidIn(text: string, codes: readonly string[]): string {
  // A code may stand beside its name, and "2x" counts it.
  const inCodes = new Set(
    codes.flatMap((code) => wordsOf(code.split('-').slice(3, -1).join(' ').replaceAll('_', ' '))),
  );
  return withoutCodes(text, codes)
    .split(/[.!?;·\n()]+|,(?!\d)/)
    .filter((part) => {
      const all = wordsOf(PHRASES.reduce((left, phrase) => left.replace(phrase, ''), part));
      const isCount = (word: string) => all.includes('qx') && /^(?:\d+ ?[x×]|[x×] ?\d+)$/.test(word);
      return !all.every((word) => TALK.has(word) || inCodes.has(word) || isCount(word));
    })
    .map((part) => part.replaceAll(' qx ', '…').trim())
    .join(', ');
}

/** What the buyer chose for an item, which makes it another kind, its color aside; and what else was typed there. */
export function choiceIn(variations: string, codes: readonly string[]): { chosen: string; typed: string } {
  const text = withoutCodes(variations.replace(/not requested on this item\.?/i, ''), codes);
  // Etsy writes the choices first: "Size:Small,Primary color:Teal,Personalization:…".
  const [choices] = /^.*?(?=person+ali[sz]|qx|$)/is.exec(text)!;
  const chosen = choices
    .split(',')
    .map((one) => one.replace(/^[^:]*:/, '').trim())
    .filter((one) => one && one !== 'Default' && !wordsOf(one).every((word) => COLORS.has(word)));
  return {
    chosen: chosen.toSorted().join(', '),
    typed: saidIn(text.slice(choices.length).replace(/^person[^:]*:/i, ''), codes),
  };
}
