import type { BuyerChoice } from '../core/buyer_code.js';
import { encodeCode } from '../core/buyer_code.js';
import type { Question } from '../core/channels.js';
import type { SavedOffer } from '../core/offer.js';
import type { PageDesign, PageOffer } from '../core/offer_link.js';
import type { OrderRow } from '../core/order_row.js';
import { FONTS } from '../core/tables.js';
import { badChars, normText } from '../core/text.js';
import { refuse } from './offers.js';
import { rowFor, type OrderContext } from './orders.js';
import { pageOffer } from './page_offer.js';

/** For sellers without the buyer link: a listing's own questions, and an order's answers to them. */

const MOST_QUESTIONS = 5;
const MOST_PASTED = 1_000_000;
const MOST_TEXT = 20_000;
const TOO_LONG =
  'That\'s too much text for one order. Paste only this order\'s personalization (the lines like "Name: Ava").';

function designOf(offer: SavedOffer, d: number): { page: PageOffer; design: PageDesign } {
  const page = pageOffer(offer);
  return { page, design: page.designs[d] ?? refuse('Pick a design first.') };
}

interface Choice {
  label: string;
  options: string[];
  choose: (choice: BuyerChoice, place: number) => void;
}

/** What is chosen from a list, in the order it is asked. */
function listsOf({ palette }: PageOffer, design: PageDesign): Choice[] {
  const { fonts, colors, selects, sizes, checks } = design;
  return [
    {
      label: 'Font',
      options: fonts.map((id) => FONTS.find((font) => font.id === id)!.label),
      choose: (choice: BuyerChoice, place: number) => void (choice.font = place),
    },
    ...colors.map(({ label, opts }, i) => ({
      label,
      options: opts.map((opt) => palette[opt].name || palette[opt].hex),
      choose: (choice: BuyerChoice, place: number) => void (choice.colors[i] = place),
    })),
    ...selects.map(({ label, opts }, i) => ({
      label,
      options: opts,
      choose: (choice: BuyerChoice, place: number) => void (choice.selects[i] = place),
    })),
    {
      label: 'Size',
      options: sizes,
      choose: (choice: BuyerChoice, place: number) => void (choice.size = place),
    },
    ...checks.map((label, i) => ({
      label,
      options: ['No', 'Yes'],
      choose: (choice: BuyerChoice, place: number) => void (choice.checks[i] = place === 1),
    })),
  ].filter(({ options }) => options.length > 1);
}

export function etsyFields(
  offer: SavedOffer,
  d: number,
): { fields: Question[]; extra: Question[]; instructions: string } {
  const { page, design } = designOf(offer, d);
  const all: Question[] = [
    ...design.texts.map(({ label, max, req }) => ({ type: 'text' as const, label, required: req, max })),
    ...listsOf(page, design).map(({ label, options }) => ({
      type: 'dropdown' as const,
      label,
      required: true as const,
      options,
    })),
  ];
  const lines = all.map((question) =>
    question.type === 'text'
      ? `${question.label}: (up to ${question.max} characters${question.required ? '' : ', optional'})`
      : `${question.label}: ${question.options.join(' / ')}`,
  );
  return {
    fields: all.slice(0, MOST_QUESTIONS),
    extra: all.slice(MOST_QUESTIONS),
    instructions: ['Please enter, one per line:', ...lines].join('\n'),
  };
}

/** Reads one order's answers. What is wrong with them is told all at once. */
export function parseOrder(offer: SavedOffer, d: number, pasted: unknown, context: OrderContext): OrderRow {
  const { page, design } = designOf(offer, d);
  const lists = listsOf(page, design);
  const text = squeeze(String(pasted ?? ''));
  if (text === null) return { ok: false, error: TOO_LONG, designName: design.name };
  const answerTo = answersIn(
    text,
    [...design.texts, ...lists].map(({ label }) => label),
  );

  const errors: string[] = [];
  const choice: BuyerChoice = {
    d,
    font: 0,
    colors: design.colors.map(() => 0),
    selects: design.selects.map(() => 0),
    size: 0,
    checks: design.checks.map(() => false),
    texts: design.texts.map(({ label, max, req }) => {
      const value = normText(answerTo(label));
      const strange = badChars(value);
      if (!value && req) errors.push(`"${label}" isn't in the order text.`);
      else if (strange.length > 0)
        errors.push(`"${label}" has characters that can't be printed: ${strange.join(' ')}`);
      else if ([...value].length > max) errors.push(`"${label}" is longer than ${max} characters.`);
      return value;
    }),
  };
  lists.forEach(({ label, options, choose }, i) => {
    const value = answerTo(label);
    const place = placeOf(value, options);
    const asked = design.texts.length + i < MOST_QUESTIONS;
    if (place >= 0) choose(choice, place);
    else if (value)
      errors.push(`"${label}": "${value.slice(0, 40)}" isn't one of the choices (${options.join(', ')}).`);
    else if (asked) errors.push(`"${label}" isn't in the order text.`);
  });
  if (errors.length > 0) return { ok: false, error: errors.join(' '), designName: design.name };
  const made = encodeCode(page, choice);
  return rowFor(offer, page, choice, made.ok ? made.code : '', context);
}

/** Mails quote an order, and shops write some signs as a web page does. */
const ENTITIES: Readonly<Record<string, string>> = { '&#39;': "'", '&quot;': '"', '&amp;': '&' };

/** One space for each gap and no empty lines; null when there is more than an order holds. */
function squeeze(pasted: string): string | null {
  if (pasted.length > MOST_PASTED) return null;
  const text = pasted
    .split('\n')
    .map((line) =>
      line
        .replace(/\s+/g, ' ')
        .replace(/^[\s>|•*]+/, '')
        .trim(),
    )
    .filter(Boolean)
    .join('\n')
    .replace(/&(?:#39|quot|amp);/g, (sign) => ENTITIES[sign]);
  return text.length > MOST_TEXT ? null : text;
}

/** Finds each label's answer; where two questions share a label, each has its own. */
function answersIn(text: string, labels: readonly string[]): (label: string) => string {
  const known = [...new Set(labels)]
    .toSorted((a, b) => b.length - a.length)
    .map((label) => label.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
  if (known.length === 0) return () => '';
  const finds = [
    ...text.matchAll(new RegExp(`(?<=(?:^|[\\n,;|:])\\s*)(${known.join('|')})\\s*[:=]\\s*`, 'gi')),
  ];
  const answers = new Map<string, string[]>();
  for (const [i, { 0: whole, 1: label, index }] of finds.entries()) {
    const [line] = text.slice(index + whole.length, finds[i + 1]?.index).split('\n');
    const answer = line.replace(/[\s,;|]+$/, '').trim();
    answers.set(label.toLowerCase(), [...(answers.get(label.toLowerCase()) ?? []), answer]);
  }
  return (label) => answers.get(label.toLowerCase())?.shift() ?? '';
}

/** -1: none of the options, or several. The beginning of one is enough, and so is more than one. */
function placeOf(value: string, options: readonly string[]): number {
  const wanted = value.toLowerCase();
  if (!wanted) return -1;
  const all = options.map((option) => option.toLowerCase());
  const same = all.indexOf(wanted);
  if (same >= 0) return same;
  const like = all.filter((option) => option.startsWith(wanted) || wanted.startsWith(option));
  return like.length === 1 ? all.indexOf(like[0]) : -1;
}
