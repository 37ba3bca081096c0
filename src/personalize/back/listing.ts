import { unesc } from '../../base/core/esc.js';
import { plainSigns } from '../../base/core/plain_letters.js';
import { UNSEEN } from '../../base/core/unseen.js';
import type { BuyerChoice } from '../core/buyer_code.js';
import { encodeCode } from '../core/buyer_code.js';
import type { Question } from '../core/channels.js';
import type { SavedOffer } from '../core/offer.js';
import type { PageDesign, PageOffer } from '../core/offer_link.js';
import type { OrderRow } from '../core/order_row.js';
import { saidIn } from '../core/small_talk.js';
import { FONTS } from '../core/tables.js';
import { badChars, normText } from '../core/text.js';
import { refuse } from './offers.js';
import { rowFor, type OrderContext } from './orders.js';
import { pageOffer } from './page_offer.js';

/**
 * For sellers who don't use the buyer link: writes the questions for their Etsy listing, and reads the answers in an
 * order.
 */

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

/** The choices that are dropdowns in the listing, in the order in which they are asked. */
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

/** Reads one order's answers. The error lists everything that is wrong with them, not only the first problem. */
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
  let unread = '';
  let isAnswered = false;
  const answer = (label: string) => {
    const { value, others, below } = answerTo(label);
    isAnswered ||= value !== '';
    if (others.length > 0)
      errors.push(
        `"${label}" has several answers (${[value, ...others].map((one) => one.slice(0, 40)).join(', ')}). Keep only the one for this piece.`,
      );
    return { value, below };
  };
  const choice: BuyerChoice = {
    d,
    font: 0,
    colors: design.colors.map(() => 0),
    selects: design.selects.map(() => 0),
    size: 0,
    checks: design.checks.map(() => false),
    texts: design.texts.map(({ label, max, req }) => {
      const { value: typed, below } = answer(label);
      const value = normText(typed);
      unread ||= below.slice(0, 80);
      const strange = badChars(value);
      if (!value && req) errors.push(`"${label}" isn't in the order text.`);
      else if (strange.length > 0)
        errors.push(`"${label}" has characters that can't be printed: ${strange.join(' ')}`);
      else if ([...value].length > max) errors.push(`"${label}" is longer than ${max} characters.`);
      return value;
    }),
  };
  lists.forEach(({ label, options, choose }, i) => {
    const { value, below } = answer(label);
    // A line directly below the last answer may be a wish of the buyer. Below an empty line, the rest of the email
    // follows.
    if (text.includes(`${value}\n${below}`) && !OF_SHOP.test(below))
      unread ||= saidIn(below, []).slice(0, 80);
    const place = placeOf(value, options);
    const asked = design.texts.length + i < MOST_QUESTIONS;
    if (place >= 0) choose(choice, place);
    else if (value)
      errors.push(`"${label}": "${value.slice(0, 40)}" isn't one of the choices (${options.join(', ')}).`);
    else if (asked) errors.push(`"${label}" isn't in the order text.`);
  });
  // If the listing has only one text box, buyers often type just the name. An example of a complete answer helps the
  // seller more than a list of everything that is missing.
  if (errors.length > 0 && text && !isAnswered) errors.splice(0, Infinity, exampleOf(text, design, lists));
  if (errors.length > 0) return { ok: false, error: errors.join(' '), designName: design.name };
  const made = encodeCode(page, choice);
  const row = rowFor(offer, page, choice, made.ok ? made.code : '', context);
  return row.ok && unread ? { ...row, unread, flagged: true } : row;
}

/**
 * Lines below the answers if a whole order was copied: "Ship by Sep 23", "Quantity 1", "$18.00", "18,00 €", "1 item".
 */
const OF_SHOP =
  /^(?:(?:(?:quantity|qty|order|transaction id|(?:sub)?total|price|shipping|\d+ ?[x×]) ?[#$€£]?|[#$€£])[\d.,]+|[a-z]{2,3} ?\$?[\d.,]+[.,]\d\d|[\d.,]+[.,]\d\d ?[\p{L}\p{Sc}]{1,3}|\d+ items?|ship by .*)$/iu;

/** Shows the seller how to write the order's text, e.g. "Name: Ava, Font: Tall bold". */
function exampleOf(text: string, { texts }: PageDesign, lists: readonly Choice[]): string {
  const answers = [
    ...texts.map(({ label }, i) => `${label}: ${i === 0 && text.length < 40 ? text : '…'}`),
    ...lists.map(({ label, options }) => `${label}: ${options[0]!}`),
  ];
  return `Write each answer behind its question, like this: ${answers.join(', ')}`;
}

/** Reduces repeated spaces and empty lines to one. Returns null if the text is too long for one order. */
function squeeze(pasted: string): string | null {
  if (pasted.length > MOST_PASTED) return null;
  const text = plainSigns(unesc(pasted))
    .normalize('NFC')
    .replace(UNSEEN, '')
    // My shop shows line breaks as "↵".
    .split(/[\n↵]/)
    .map((line) =>
      line
        .replace(/\s+/g, ' ')
        .replace(/^[\s>|•*]+/, '')
        .trim(),
    )
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return text.length > MOST_TEXT ? null : text;
}

/** "Child’s name" and "child's name" are the same question. */
const asKey = (label: string): string => plainSigns(label).toLowerCase();

interface Answer {
  value: string;
  /** Other answers to the same question. An email may also have the buyer's own name behind "Name:". */
  others: string[];
  /** The line below the answer, unless it answers another question. It may be the rest of a name. */
  below: string;
}

/**
 * Returns a function that finds the answer to a question. If several questions have the same label, call it once for
 * each of them, in their order.
 */
function answersIn(text: string, labels: readonly string[]): (label: string) => Answer {
  const known = [...new Set(labels.map(plainSigns))]
    .toSorted((a, b) => b.length - a.length)
    .map((label) => label.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
  const none = { value: '', others: [], below: '' };
  if (known.length === 0) return () => none;
  const finds = [
    ...text.matchAll(new RegExp(`(?<=(?:^|[\\n,;|:])\\s*)(${known.join('|')})\\s*[:=]\\s*`, 'gi')),
  ];
  const found = new Map<string, { value: string; below: string }[]>();
  for (const [i, { 0: whole, 1: label, index }] of finds.entries()) {
    const [line, under = '', after = ''] = text.slice(index + whole.length, finds[i + 1]?.index).split('\n');
    // Below an empty line, the rest of the email follows. But a few plain words there may still be the rest of a
    // name.
    const next = under || (/^[\p{L}\p{M}'’. -]{1,40}$/u.test(after) ? after : '');
    const value = line.replace(/[\s,;|]+$/, '').trim();
    // A line like "Quantity: 1" is another field of the order.
    const below = value && !/[:=]/.test(next) ? next.trim() : '';
    found.set(asKey(label), [...(found.get(asKey(label)) ?? []), { value, below }]);
  }
  const asked = new Map<string, number>();
  return (label) => {
    const key = asKey(label);
    const place = asked.get(key) ?? 0;
    asked.set(key, place + 1);
    const sharing = labels.filter((one) => asKey(one) === key).length;
    const mine = (found.get(key) ?? []).filter(({ value }, i) => i % sharing === place && value !== '');
    if (mine.length === 0) return none;
    const [{ value, below }, ...more] = mine;
    const others = more.filter((one) => one.value !== value).map((one) => one.value);
    return { value, others: [...new Set(others)], below };
  };
}

/**
 * Returns the index of the option that the answer means, or -1 if it fits none or several. It's enough if one of them
 * begins with the other: "60mm" means "60 mm (2.36 in)".
 */
function placeOf(value: string, options: readonly string[]): number {
  const plain = (one: string) => asKey(one).replaceAll(' ', '');
  const wanted = plain(value);
  if (!wanted) return -1;
  const all = options.map(plain);
  const same = all.indexOf(wanted);
  if (same >= 0) return same;
  const like = all.filter((option) => option.startsWith(wanted) || wanted.startsWith(option));
  return like.length === 1 ? all.indexOf(like[0]) : -1;
}
