import { CUT_NOTE } from '../../ai/core/request.js';
import { RULES } from '../../base/core/markets.js';
import { asWritten, joined, saidAbove } from './for_you.js';
import type { InboxItem } from './state.js';

const LONGEST = 60_000;
const KEPT_START = 15_000;
const KEPT_END = 40_000;

function fullText(item: InboxItem): string {
  const turns = item.turns ?? [];
  const blocks = [
    `[The owner's request]\n${item.task}`,
    `[Your answer]\n${asWritten(turns.length ? (item.first ?? '') : item.text)}`,
  ];
  turns.forEach((turn, i) => {
    // The last turn's answer is replaced by the item's text, which has the owner's edits.
    const answer = i === turns.length - 1 ? item.text : turn.answer;
    blocks.push(`[The owner]\n${turn.ask}`, `[You]\n${asWritten(answer)}`);
  });
  return blocks.join('\n\n');
}

/** Whether the conversation is so long that the agent gets only its beginning and its end. */
export const isShortened = (item: InboxItem): boolean => fullText(item).length > LONGEST;

/** The conversation so far, as the agent reads it before the owner's new message. */
export function history(item: InboxItem): string {
  const all = fullText(item);
  if (all.length <= LONGEST) return all;
  return `${all.slice(0, KEPT_START)}\n\n[... earlier messages shortened ...]\n\n${all.slice(-KEPT_END)}`;
}

/**
 * Names of the conversation's files that the agent no longer gets. Files are kept in memory only (job_memory.ts),
 * so a restart removes them.
 */
export function missingFiles(item: Pick<InboxItem, 'files'>, files: readonly { name: string }[]): string[] {
  return item.files.filter((name) => !files.some((file) => file.name === name));
}

/** The marketplaces' rules for listings. They were only in the first request, so follow-ups repeat them. */
const LISTING_LIMITS = Object.values(RULES)
  .map(({ name, titleMin, titleMax, tags, tagMax }) => {
    const allowed = tags ? `${tags} tags of up to ${tagMax} characters each` : 'no tags';
    return `${name} takes a title of ${titleMin} to ${titleMax} characters and ${allowed}.`;
  })
  .join(' ');

/**
 * Used after an answer that was cut off. If the agent repeated the whole answer, it would be cut off at the
 * same place and paid for twice.
 */
const REST_RULE =
  'Your last answer stopped at the length limit. If they want the rest of it, write a line that says just <rest>, and ' +
  'below it only what is missing, from the beginning of the line in which it stopped.';

/** The line "<rest>". Some models close the tag too, or write it in bold or as code. */
const REST = /(?:^[*_`]+)?(?:\\?<|&lt;)\/?rest\\?(?:>|&gt;)(?:[ \t*_`]*$)?\s*(?:<send>\s*)?/im;

/** Joins the rest of a cut-off answer to that answer. Any other answer is returned unchanged. */
export function withRest(before: string, answer: string): string {
  const [above = '', ...rest] = answer.split(REST);
  const [said = '', isCut] = asWritten(before).split(CUT_NOTE);
  if (!rest.length || isCut === undefined) return answer;
  return joined([saidAbove(above), withContinuation(said.trimEnd(), rest.join('\n'))]);
}

function withContinuation(text: string, rest: string): string {
  const line = text.lastIndexOf('\n') + 1;
  // Most models repeat the unfinished line from its start, but some continue in the middle of it.
  const repeatsLine = rest.startsWith(text.slice(line, line + 10));
  return repeatsLine ? text.slice(0, line) + rest : `${text} ${rest}`;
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
