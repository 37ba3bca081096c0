import { CUT_NOTE, NO_SEARCH_NOTE } from '../../ai/core/request.js';
import { goesOut, isPaper, isPublished, letterName, titlesPaper } from './letters.js';
import { withoutStraySources } from './source_marks.js';
import type { InboxItem } from './state.js';

/** How an agent is told to say what goes out, and what is for the owner alone. */
export const SEND_RULE =
  'Put what anybody but the owner will read (a letter, post, estimate, page) between a line <send> and a line </send>: it goes out exactly so. What only the owner should read (assumptions, gaps to fill, things to check, advice, answers to their own questions) stands below </send>, after a line "For you:", which stands nowhere else. Prices and dates that you are to mark are named there, with no "(check)" or "[1]" in the text itself. An answer for the owner alone has none of these lines.';

/** Above what others will read when its agent didn't say where it begins and ends. */
export const READ_FIRST = 'This may also hold notes for you: read it before you send it.';

/** An answer in two: what goes out under the owner's name, and what is said to the owner alone. */
export interface Answer {
  work: string;
  notes: string;
  /** The agent said itself which is which. */
  isMarked?: true;
}

/** At the start or end of a line, after "Text:" or before "For you:". Elsewhere a sentence speaks of them. */
const [TAG, FENCED] = ((tag: string) => [
  new RegExp(
    `^[ \\t>*_\`]*${tag}(?:[ \\t*_\`]*$)?|(?<=:[ \\t*_]*)${tag}|${tag}(?:[ \\t*_\`]*$|(?=[ \\t*_]*for you\\b))`,
    'gim',
  ),
  // Code around them would come apart.
  new RegExp(`^\`\`\`(\\w*)\\n(${tag})\\n([^]*?)\\n(${tag})\\n\`\`\`$`, 'gim'),
])('(?:\\\\?<|&lt;) ?/? ?send(?: [^<>\\n]*)?\\\\?(?:>|&gt;)');

/**
 * Ends what goes out in an answer that is kept; "For you:" and the notes stand behind it. It can't be seen, and earlier
 * versions know the notes by their heading.
 */
const END = '\u2063';
/** Behind it where the agent marked only one end. An answer without tags is parted by its last line "For you:" alone. */
const UNSURE = '\u2064';
const HEAD = 'For you:\n';

const kept = ({ work, notes, isMarked }: Answer): string =>
  `${work}\n\n${END}${isMarked ? '' : UNSURE}${notes && HEAD + notes}`;

/** Every answer to a task that leaves the office goes through here. */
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
  // As it came, perhaps to an earlier version.
  const [said, added] = withoutAdded(text);
  const { work, notes } = parted(said);
  return { work, notes: joined([notes, added]) };
}

/** Its agent said so with a tag, or it reads like it. */
export const othersRead = (task: string, text: string): boolean =>
  text.includes(END) || goesOut(task, forYou(text).work);

/** "For you: 10% off" is the customer's, "For you: I left out the late fee" isn't. */
const MAY_BE_NOTE = /^[^\p{L}\p{N}\n]*for you[ \t*_]*:[ \t*_]*[^\s*_]/imu;

/** Also once its owner has edited it: what was left as it was may be theirs alone. */
export function mayHoldNotes({ kind, error, text, task }: InboxItem): boolean {
  if (kind || error || !othersRead(task, text)) return false;
  const { work, isMarked } = forYou(text);
  return !isMarked || MAY_BE_NOTE.test(work);
}

/** Chinese and Japanese answers have a colon of their own there, and French ones a space before it. */
const ITS_COLON = /^([^\p{L}\p{N}\n]*for you[*_]*)[ \u00a0\u202f]?[:：]/gimu;

/** "For you:" on a line of its own, in whatever type, or in bold before the first note. */
const HEADS_NOTES = /^[^\p{L}\p{N}\n]*for you(?:[ \t*_]*:[ \t*_]*$|(?::\*\*|\*\*:) )/imu;

/** The owner's notes stand below the last line "For you:". Without one, all of it is the work. */
function parted(text: string, isPublic = false): Answer {
  const lines = text.split('\n');
  const at = lines.findLastIndex((line) => HEADS_NOTES.test(line));
  const work = lines
    .slice(0, Math.max(0, at))
    .join('\n')
    .replace(/\n[ \t]*[-*]{3,}\s*$/, '')
    .trim();
  if (!work || (isPublic && isOneOfParts(lines, at))) return { work: text, notes: '' };
  return { work, notes: told(lines.slice(at).join('\n')) };
}

/** A job ad has its "**For you:**" between "**Your work:**" and "**How to apply:**". */
function isOneOfParts(lines: readonly string[], at: number): boolean {
  const signs = (line: string) => line.replace(/[\p{L}\p{N}].*[\p{L}\p{N}]/u, '');
  const isLike = (line: string) => says(line) && signs(line) === signs(lines[at]!);
  return lines.slice(0, at).some(isLike) && lines.slice(at + 1).some(isLike);
}

/** An answer as the Inbox keeps it. `isSourced`: it rests on numbered web pages. */
export function received(answer: string, task: string, isSourced: boolean): string {
  const [said, added] = withoutAdded(answer);
  const text = said
    .replace(ITS_COLON, '$1:')
    .replace(FENCED, (_, language: string, open: string, inner: string, close: string) =>
      [open, language ? `\`\`\`${language}\n${inner}\n\`\`\`` : inner, close].join('\n'),
    );
  const [first] = text.match(TAG) ?? [];
  if (!first && !HEADS_NOTES.test(text)) return answer;
  const isOpened = first?.includes('/') === false;
  const parts = (isOpened ? text : opened(text)).split(TAG);
  const { work, notes, isMarked } = marked(parts, isPublished(task));
  if (!work) return joined([...parts, added]);
  const whole = kept({
    work: isSourced && first ? withoutStraySources(work) : work,
    // `asWritten` tells by its place what was cut off.
    notes: joined(isMarked ? [notes, added] : [added, notes]),
    ...(isOpened && (isMarked || added.includes(CUT_NOTE)) && { isMarked: true }),
  });
  return first || !notes ? whole : readable(whole);
}

/** With the tag that is missing at its beginning, below "Here's the reply:". */
const opened = (text: string): string =>
  text.replace(/^(.*)(?:\s+-{3,}(?=\n))?/, (above, line: string) =>
    OPENS.test(line) && (PIECE.test(line) || isPaper(line)) ? `${above}\n<send>\n` : `<send>\n${above}`,
  );

/** Every other part stands between the tags. */
function marked(parts: readonly string[], isPublic: boolean): Answer {
  const outside = parts.filter((_, i) => i % 2 === 0);
  // Notes may have slipped into the text. Where they stand outside, "For you:" within it is the customer's.
  const areOutside = outside.some((part) => HEADS_NOTES.test(part));
  const texts = parts
    .filter((_, i) => i % 2)
    .map((text) => (areOutside ? { work: text, notes: '' } : parted(text, isPublic)));
  const around = outside.map((part, i) =>
    i < texts.length ? untitled(part, texts[i]!.work, texts.length > 1) : { said: told(part), title: '' },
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

/** "Here's the reply:" */
const OPENS = /^(?:[^.!?:]{1,20}[.!,] )?(?:here(?:['’]s| is| are)|below is) [^,.!?:%\p{Sc}]+[.!:][\s*_]*$/iu;
/** "Draft reply:" */
const LABEL = /^[^,.!?:%\p{Sc}]{2,60}:[*_]*\s*$/u;
const HEADING = /^(?:#{1,6} .*|\*\*[^*\n]+\*\*)\s*$/;
/** "## Facebook post" */
const PIECE = /\b(?:answer|caption|draft|e-?mail|letter|message|post|reply|response|text|version)s?\b/i;

/** What is said above a text, and its title. A letter or post needs none unless it is one of several. */
function untitled(above: string, text: string, isOneOfSome: boolean): { said: string; title: string } {
  const lines = above.split('\n');
  let title = '';
  for (; lines.length; lines.pop()) {
    const last = lines.at(-1)!;
    if (!says(last) || OPENS.test(last)) continue;
    const isTitle = LABEL.test(last) || titlesPaper(last) || (isOneOfSome ? HEADING : /^#/).test(last);
    if (title || !isTitle) break;
    title = last;
  }
  const isIts =
    isOneOfSome || titlesPaper(title) || !(LABEL.test(title) || PIECE.test(title) || letterName(text));
  return { said: told(lines.join('\n')), title: isIts ? title : '' };
}

/** What is said above the rest of an answer, without "Here is the rest:". */
export const saidAbove = (rest: string): string => untitled(rest.replace(TAG, ''), '', false).said;

const says = (line: string): boolean => /[\p{L}\p{N}]/u.test(line);

/** What is said to the owner, without rules around it and the words "For you:" above it. */
function told(part: string): string {
  const lines = part.split('\n');
  const from = lines.findIndex(says);
  const notes = from < 0 ? '' : lines.slice(from, lines.findLastIndex(says) + 1).join('\n');
  return notes.replace(/^[^\p{L}\p{N}]*for you[ \t*_]*:[*_]*\s*/iu, '');
}

export const joined = (parts: readonly string[]): string =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n\n');

/** What Pelmora itself has added is for the owner. */
function withoutAdded(text: string): [said: string, added: string] {
  let said = text;
  const added: string[] = [];
  for (const note of [NO_SEARCH_NOTE, CUT_NOTE]) {
    if (!said.endsWith(note)) continue;
    said = said.slice(0, -note.length).trimEnd();
    added.unshift(note);
  }
  return [said, joined(added)];
}

/** The whole answer, as its owner reads it. */
export const readable = (text: string): string => text.replace(/[\u2063\u2064]/g, '').trimEnd();

/** With the owner's edits of what goes out. The notes stay as they are: in one text, either could be taken for the other. */
export function edited(text: string, edits: string): string {
  const { work, notes } = forYou(text);
  const below = text.slice(text.indexOf(work) + work.length);
  // Edits that an earlier version kept unsaved have the notes below them.
  const own = edits.replace(readable(below), '');
  const now = own + below;
  return forYou(now).notes === notes ? now : kept({ work: own, notes });
}

/** As an agent is told to mark it: it writes its next answer like those that it is shown. */
export const inTags = (work: string): string => `<send>\n${work}\n</send>`;

/** An earlier answer, as its agent reads it again. */
export function asWritten(text: string): string {
  const { work, notes, isMarked } = forYou(text);
  const isCutWithin = notes.startsWith(CUT_NOTE);
  if (!isMarked) return isCutWithin ? joined([work, notes]) : readable(text);
  if (isCutWithin) return joined([notes.slice(CUT_NOTE.length), `<send>\n${work}`, CUT_NOTE]);
  return joined([inTags(work), notes && HEAD + notes]);
}
