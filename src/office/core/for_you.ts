import { CUT_NOTE, NO_SEARCH_NOTE } from '../../ai/core/request.js';
import { goesOut, isPaper, isPublished, letterName, titlesPaper } from './letters.js';
import { withoutStraySources } from './source_marks.js';
import type { InboxItem } from './state.js';

/**
 * Part of the system prompt: the agent has to mark the text that others will read, and keep notes to the owner
 * apart from it.
 */
export const SEND_RULE =
  'Put what anybody but the owner will read (a letter, post, estimate, page) between a line <send> and a line </send>: it goes out exactly so. What only the owner should read (assumptions, gaps to fill, things to check, advice, answers to their own questions) stands below </send>, after a line "For you:", which stands nowhere else. Prices and dates that you are to mark are named there, with no "(check)" or "[1]" in the text itself. An answer for the owner alone has none of these lines.';

/**
 * Part of the system prompt. Without it, agents promise to do something "from now on", and the next task knows
 * nothing of it.
 */
export const MEMORY_RULE =
  'You won\'t remember this task in the next one. If the owner tells you how to work or what to charge from now on, in other tasks too, do so now, and give them the sentence to add to your instructions (Team tab), or for prices and facts to Settings, "About your business".';

/** Warning above a text for others, if the agent didn't mark where it begins and ends. */
export const READ_FIRST = 'This may also hold notes for you: read it before you send it.';

/** An answer in two parts: `work` is sent or published under the owner's name, and `notes` are for the owner only. */
export interface Answer {
  work: string;
  notes: string;
  /** The agent marked both parts itself. */
  isMarked?: true;
}

/**
 * The tags <send> and </send>, in all the ways in which agents write them. They count at the start or end of a
 * line, after "Text:" and before "For you:". Anywhere else, a sentence just mentions them.
 */
const [TAG, FENCED] = ((tag: string) => [
  new RegExp(
    `^[ \\t>*_\`]*${tag}(?:[ \\t*_\`]*$)?|(?<=:[ \\t*_]*)${tag}|${tag}(?:[ \\t*_\`]*$|(?=[ \\t*_]*for you\\b))`,
    'gim',
  ),
  // Both tags inside one code block. They are moved out of it, because splitting at the tags would tear the
  // block apart.
  new RegExp(`^\`\`\`(\\w*)\\n(${tag})\\n([^]*?)\\n(${tag})\\n\`\`\`$`, 'gim'),
])('(?:\\\\?<|&lt;) ?/? ?send(?: [^<>\\n]*)?\\\\?(?:>|&gt;)');

/**
 * An invisible character that ends `work` in a saved answer. The heading "For you:" and the notes follow it.
 * Earlier versions of Pelmora find the notes by that heading.
 */
const END = '\u2063';
/**
 * Follows END if the agent marked only one end of the text. Answers without any tags are saved without both
 * characters, and are split at their last line "For you:".
 */
const UNSURE = '\u2064';
const HEAD = 'For you:\n';

const toSaved = ({ work, notes, isMarked }: Answer): string =>
  `${work}\n\n${END}${isMarked ? '' : UNSURE}${notes && HEAD + notes}`;

/**
 * Splits a saved answer into its two parts. Call this before an answer is copied, exported or sent, or others
 * will read the notes to the owner.
 */
export function forYou(text: string): Answer {
  const end = text.lastIndexOf(END);
  if (end >= 0) {
    const behind = text.slice(end + 1);
    const notes = behind.replace(UNSURE, '');
    return {
      work: text.slice(0, end).trim(),
      notes: (notes.startsWith(HEAD) ? notes.slice(HEAD.length) : notes).trim(),
      ...(notes === behind && { isMarked: true }),
    };
  }
  // No END: the agent used no tags, or an earlier version saved the answer.
  const [said, added] = takeOffAdded(text);
  const { work, notes } = splitAtHeading(said);
  return { work, notes: joined([notes, added]) };
}

/** Whether others will read an answer: the agent has marked it, or it looks like a letter or a published text. */
export const othersRead = (task: string, text: string): boolean =>
  text.includes(END) || goesOut(task, forYou(text).work);

/** A line that may be for the customer ("For you: 10% off") or for the owner ("For you: I left out the late fee"). */
const MAY_BE_NOTE = /^[^\p{L}\p{N}\n]*for you[ \t*_]*:[ \t*_]*[^\s*_]/imu;

/**
 * Whether a text for others may still contain notes to the owner. Editing doesn't change that, because the
 * owner may have left such a note in the text.
 */
export function mayHoldNotes({ kind, error, text, task }: InboxItem): boolean {
  if (kind || error || !othersRead(task, text)) return false;
  const { work, isMarked } = forYou(text);
  return !isMarked || MAY_BE_NOTE.test(work);
}

/** "For you" with a Chinese or Japanese colon, or with a space before the colon as in French. */
const ITS_COLON = /^([^\p{L}\p{N}\n]*for you[*_]*)[ \u00a0\u202f]?[:：]/gimu;

/** The heading of the notes: "For you:" on a line of its own, in any formatting, or in bold before the first note. */
const HEADS_NOTES = /^[^\p{L}\p{N}\n]*for you(?:[ \t*_]*:[ \t*_]*$|(?::\*\*|\*\*:) )/imu;

/** Splits a text at its last heading "For you:". Without that heading, all of it is `work`. */
function splitAtHeading(text: string, isPublic = false): Answer {
  const lines = text.split('\n');
  const at = lines.findLastIndex((line) => HEADS_NOTES.test(line));
  const work = lines
    .slice(0, Math.max(0, at))
    .join('\n')
    .replace(/\n[ \t]*[-*]{3,}\s*$/, '')
    .trim();
  if (!work || (isPublic && isOneOfParts(lines, at))) return { work: text, notes: '' };
  return { work, notes: notesIn(lines.slice(at).join('\n')) };
}

/**
 * Whether "For you:" is one of several similar headings. A job ad may have "**Your work:**", "**For you:**" and
 * "**How to apply:**".
 */
function isOneOfParts(lines: readonly string[], at: number): boolean {
  const signs = (line: string) => line.replace(/[\p{L}\p{N}].*[\p{L}\p{N}]/u, '');
  const isLike = (line: string) => hasWords(line) && signs(line) === signs(lines[at]!);
  return lines.slice(0, at).some(isLike) && lines.slice(at + 1).some(isLike);
}

/**
 * Turns an agent's answer into the form in which the Inbox saves it. `isSourced`: the answer cites numbered web
 * pages.
 */
export function received(answer: string, task: string, isSourced: boolean): string {
  const [said, added] = takeOffAdded(answer);
  const text = said
    .replace(ITS_COLON, '$1:')
    .replace(FENCED, (_, language: string, open: string, inner: string, close: string) =>
      [open, language ? `\`\`\`${language}\n${inner}\n\`\`\`` : inner, close].join('\n'),
    );
  const [first] = text.match(TAG) ?? [];
  if (!first && !HEADS_NOTES.test(text)) return answer;
  const isOpened = first?.includes('/') === false;
  const parts = (isOpened ? text : withOpeningTag(text)).split(TAG);
  const { work, notes, isMarked } = joinMarked(parts, isPublished(task));
  if (!work) return joined([...parts, added]);
  const whole = toSaved({
    work: isSourced && first ? withoutStraySources(work) : work,
    // The order matters: asWritten() sees from the place of CUT_NOTE whether the text or the notes were cut
    // off.
    notes: joined(isMarked ? [notes, added] : [added, notes]),
    ...(isOpened && (isMarked || added.includes(CUT_NOTE)) && { isMarked: true }),
  });
  return first || !notes ? whole : readable(whole);
}

/** Adds a missing <send> at the beginning, but below an introduction like "Here's the reply:". */
const withOpeningTag = (text: string): string =>
  text.replace(/^(.*)(?:\s+-{3,}(?=\n))?/, (above, line: string) =>
    OPENS.test(line) && (PIECE.test(line) || isPaper(line)) ? `${above}\n<send>\n` : `<send>\n${above}`,
  );

/** Joins an answer that was split at its tags. Every second part was between <send> and </send>. */
function joinMarked(parts: readonly string[], isPublic: boolean): Answer {
  const outside = parts.filter((_, i) => i % 2 === 0);
  // The agent may have put the notes inside the tags. But if there are notes outside, a "For you:" inside is
  // meant for the customer.
  const areOutside = outside.some((part) => HEADS_NOTES.test(part));
  const texts = parts
    .filter((_, i) => i % 2)
    .map((text) => (areOutside ? { work: text, notes: '' } : splitAtHeading(text, isPublic)));
  const around = outside.map((part, i) =>
    i < texts.length ? untitled(part, texts[i]!.work, texts.length > 1) : { said: notesIn(part), title: '' },
  );
  const isAboutEach = around.slice(1, texts.length).some(({ said }) => said);
  return {
    work: joined(texts.flatMap(({ work }, i) => [around[i]!.title || (i ? '---' : ''), work])),
    notes: joined([
      ...around.flatMap(({ said }, i) => [isAboutEach && said ? (around[i - 1]?.title ?? '') : '', said]),
      ...texts.map(({ notes }) => notes),
    ]),
    ...((outside.length > texts.length || texts.at(-1)!.notes) && { isMarked: true }),
  };
}

/** An introduction like "Here's the reply:". */
const OPENS = /^(?:[^.!?:]{1,20}[.!,] )?(?:here(?:['’]s| is| are)|below is) [^,.!?:%\p{Sc}]+[.!:][\s*_]*$/iu;
/** A label like "Draft reply:". */
const LABEL = /^[^,.!?:%\p{Sc}]{2,60}:[*_]*\s*$/u;
const HEADING = /^(?:#{1,6} .*|\*\*[^*\n]+\*\*)\s*$/;
/** Words for a text that is sent or posted, as in "## Facebook post". */
const PIECE = /\b(?:answer|caption|draft|e-?mail|letter|message|post|reply|response|text|version)s?\b/i;

/**
 * Splits the part above a text into the notes to the owner (`said`) and the text's title. A letter or post has
 * no title, unless it is one of several.
 */
function untitled(above: string, text: string, isOneOfSome: boolean): { said: string; title: string } {
  const lines = above.split('\n');
  let title = '';
  for (; lines.length; lines.pop()) {
    const last = lines.at(-1)!;
    if (!hasWords(last) || OPENS.test(last)) continue;
    const isTitle = LABEL.test(last) || titlesPaper(last) || (isOneOfSome ? HEADING : /^#/).test(last);
    if (title || !isTitle) break;
    title = last;
  }
  const isIts =
    isOneOfSome || titlesPaper(title) || !(LABEL.test(title) || PIECE.test(title) || letterName(text));
  return { said: notesIn(lines.join('\n')), title: isIts ? title : '' };
}

/** What the agent says before the rest of a cut-off answer, except an introduction like "Here is the rest:". */
export const saidAbove = (rest: string): string => untitled(rest.replace(TAG, ''), '', false).said;

const hasWords = (line: string): boolean => /[\p{L}\p{N}]/u.test(line);

/** The notes in a part of an answer, without horizontal lines around them and without the heading "For you:". */
function notesIn(part: string): string {
  const lines = part.split('\n');
  const from = lines.findIndex(hasWords);
  const notes = from < 0 ? '' : lines.slice(from, lines.findLastIndex(hasWords) + 1).join('\n');
  return notes.replace(/^[^\p{L}\p{N}]*for you[ \t*_]*:[*_]*\s*/iu, '');
}

export const joined = (parts: readonly string[]): string =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n\n');

/** Takes off the notes that Pelmora itself has added at the end. They are for the owner. */
function takeOffAdded(text: string): [said: string, added: string] {
  let said = text;
  const added: string[] = [];
  for (const note of [NO_SEARCH_NOTE, CUT_NOTE]) {
    if (!said.endsWith(note)) continue;
    said = said.slice(0, -note.length).trimEnd();
    added.unshift(note);
  }
  return [said, joined(added)];
}

/** The whole answer as the owner reads it, without the invisible characters. */
export const readable = (text: string): string => text.replace(/[\u2063\u2064]/g, '').trimEnd();

/**
 * Replaces `work` by the owner's edited text and keeps the notes. If the notes can no longer be told from the
 * text, they are separated by END.
 */
export function edited(text: string, edits: string): string {
  const { work, notes } = forYou(text);
  const below = text.slice(text.indexOf(work) + work.length);
  // Unsaved edits from an earlier version still have the notes at their end.
  const own = edits.replace(readable(below), '');
  const now = own + below;
  return forYou(now).notes === notes ? now : toSaved({ work: own, notes });
}

/** Marks a text as agents should do it. They imitate the form of the earlier answers that they see. */
export const inTags = (work: string): string => `<send>\n${work}\n</send>`;

/** Turns a saved answer back into the form in which the agent wrote it, for the next prompt. */
export function asWritten(text: string): string {
  const { work, notes, isMarked } = forYou(text);
  const isCutWithin = notes.startsWith(CUT_NOTE);
  if (!isMarked) return isCutWithin ? joined([work, notes]) : readable(text);
  if (isCutWithin) return joined([notes.slice(CUT_NOTE.length), `<send>\n${work}`, CUT_NOTE]);
  return joined([inTags(work), notes && HEAD + notes]);
}
