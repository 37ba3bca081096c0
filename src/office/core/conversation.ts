import { CUT_NOTE } from '../../ai/core/request.js';
import { RULES } from '../../base/core/markets.js';
import { asWritten, joined, saidAbove } from './for_you.js';
import type { InboxItem } from './state.js';

const LONGEST = 60_000;
const KEPT_START = 15_000;
const KEPT_END = 40_000;

function whole(item: InboxItem): string {
  const turns = item.turns ?? [];
  const blocks = [
    `[The owner's request]\n${item.task}`,
    `[Your answer]\n${asWritten(turns.length ? (item.first ?? '') : item.text)}`,
  ];
  turns.forEach((turn, i) => {
    // The item's text is the latest answer with the owner's edits.
    const answer = i === turns.length - 1 ? item.text : turn.answer;
    blocks.push(`[The owner]\n${turn.ask}`, `[You]\n${asWritten(answer)}`);
  });
  return blocks.join('\n\n');
}

/** The agent doesn't read what stands in the middle. */
export const isShortened = (item: InboxItem): boolean => whole(item).length > LONGEST;

/** The conversation so far, as the agent reads it before the owner's new message. */
export function history(item: InboxItem): string {
  const all = whole(item);
  if (all.length <= LONGEST) return all;
  return `${all.slice(0, KEPT_START)}\n\n[... earlier messages shortened ...]\n\n${all.slice(-KEPT_END)}`;
}

/** Files of the conversation that can't be attached any more. */
export function missingFiles(item: Pick<InboxItem, 'files'>, files: readonly { name: string }[]): string[] {
  return item.files.filter((name) => !files.some((file) => file.name === name));
}

/** A listing's own rules were in its first request only. */
const LISTING_LIMITS = Object.values(RULES)
  .map(({ name, titleMin, titleMax, tags, tagMax }) => {
    const allowed = tags ? `${tags} tags of up to ${tagMax} characters each` : 'no tags';
    return `${name} takes a title of ${titleMin} to ${titleMax} characters and ${allowed}.`;
  })
  .join(' ');

/** The whole of it would only be cut off at the same place, and paid for again. */
const REST_RULE =
  'Your last answer stopped at the length limit. If they want the rest of it, write a line that says just <rest>, and ' +
  'below it only what is missing, from the beginning of the line in which it stopped.';

/** "<rest>". Some close it, too, or set it in bold or as code. */
const REST = /(?:^[*_`]+)?(?:\\?<|&lt;)\/?rest\\?(?:>|&gt;)(?:[ \t*_`]*$)?\s*(?:<send>\s*)?/im;

/** An answer to a follow-up: where it is the rest of one that was cut off, the two are one text again. */
export function withRest(before: string, answer: string): string {
  const [above = '', ...rest] = answer.split(REST);
  const [said = '', isCut] = asWritten(before).split(CUT_NOTE);
  if (!rest.length || isCut === undefined) return answer;
  return joined([saidAbove(above), goneOn(said.trimEnd(), rest.join('\n'))]);
}

function goneOn(text: string, rest: string): string {
  const line = text.lastIndexOf('\n') + 1;
  // Some go on in the middle of the line.
  const isLineAnew = rest.startsWith(text.slice(line, line + 10));
  return isLineAnew ? text.slice(0, line) + rest : `${text} ${rest}`;
}

export function followUpPrompt(item: InboxItem, ask: string, files: readonly { name: string }[]): string {
  const missing = missingFiles(item, files).join(', ');
  return [
    'This continues a conversation with the business owner about work you did. The conversation so far:',
    history(item),
    ...(missing
      ? [
          `[Files]\nYou had these files before, and can't read them anymore: ${missing}. Don't guess what they say. If you need them, ask for the part that matters.`,
        ]
      : []),
    `[The owner's new message]\n${ask}`,
    'Reply to the new message. If they ask for changes, give the complete updated version (not just the changed ' +
      'parts), ready to use. If the owner edited your last answer, keep their edits.',
    ...(item.text.includes(CUT_NOTE) ? [REST_RULE] : []),
    ...(item.kindNote === 'listing' ? [LISTING_LIMITS] : []),
  ].join('\n\n');
}
