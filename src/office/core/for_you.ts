import { CUT_NOTE, NO_SEARCH_NOTE } from '../../ai/core/request.js';
import { withoutSources } from './owner_marks.js';
import { HEADS_NOTES, OPENS, speaksOfIt } from './owner_words.js';
import { HEADING, LABEL, partUnmarked } from './unmarked.js';

/** How an agent is told to say what goes out, and what is for the owner alone. */
export const SEND_RULE =
  'Put what anybody but the owner will read (a letter, post, estimate, page) between a line <send> and a line </send>: it goes out exactly so. What only the owner should read (assumptions, gaps to fill, things to check, advice, answers to their own questions) stands below </send>, after a line "For you:". Prices and dates that you are to mark are named there, with no "(check)" or "[1]" in the text itself. An answer for the owner alone has none of these lines.';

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
const HEAD = 'For you:\n';

const kept = (work: string, notes: string): string => `${work}\n\n${END}${notes && HEAD + notes}`;

/** Every answer to a task that leaves the office goes through here. */
export function forYou(text: string, task = ''): Answer {
  const end = text.lastIndexOf(END);
  if (end >= 0) {
    const notes = text.slice(end + 1);
    return {
      work: text.slice(0, end).trim(),
      notes: (notes.startsWith(HEAD) ? notes.slice(HEAD.length) : notes).trim(),
      isMarked: true,
    };
  }
  const [said, added] = withoutAdded(text);
  const { work, notes } = partUnmarked(said, task);
  return { work, notes: joined([notes, added]) };
}

/** An answer as the Inbox keeps it. `isSourced`: it rests on numbered web pages. */
export function received(answer: string, task: string, isSourced: boolean): string {
  const [said, added] = withoutAdded(answer);
  const text = said.replace(FENCED, (_, language: string, open: string, inner: string, close: string) =>
    [open, language ? `\`\`\`${language}\n${inner}\n\`\`\`` : inner, close].join('\n'),
  );
  const isOpen = Array.from(text.matchAll(TAG), ([tag]) => !tag.includes('/'));
  const parts = text.split(TAG);
  if (parts.length === 1) return answer;
  const isWhole =
    isOpen.every((open, i) => open === (i % 2 === 0)) && (!isOpen.at(-1) || added.includes(CUT_NOTE));
  const { work, notes } = isWhole ? marked(parts) : halfMarked(parts, isOpen, task);
  if (!work) return joined([...parts, added]);
  // Whoever gets it doesn't get the list that "[1]" stands for.
  const isListed = /^\W*1\b.*https?:/m.test(work);
  return kept(isSourced && !isListed ? withoutSources(work) : work, joined([notes, added]));
}

/** Every other part stands between the tags. */
function marked(parts: readonly string[]): Answer {
  const texts = parts.filter((_, i) => i % 2);
  const around = parts
    .filter((_, i) => i % 2 === 0)
    .map((part, i) =>
      i < texts.length ? untitled(part, texts.length > 1) : { said: told(part), title: '' },
    );
  const isAboutEach = around.slice(1, texts.length).some(({ said }) => said);
  return {
    work: joined(texts.flatMap((text, i) => [around[i]!.title || (i ? '---' : ''), text])),
    notes: joined(
      around.flatMap(({ said }, i) => [isAboutEach && said ? (around[i - 1]?.title ?? '') : '', said]),
    ),
  };
}

/** What is said above a text, without "Here's the reply:" and what the text is called: only one of several needs that. */
function untitled(above: string, isOneOfSome: boolean): { said: string; title: string } {
  const lines = above.split('\n');
  let title = '';
  for (; lines.length; lines.pop()) {
    const last = lines.at(-1)!;
    if (!says(last)) continue;
    const isBare = /^(?:[^.!?:]{1,20}[.!] )?[^.!?:%\p{Sc}]+[.!:]?[\s*_]*$/u.test(last) && !speaksOfIt(last);
    if (isBare && OPENS.test(last)) continue;
    if (title || !isBare || !(LABEL.test(last) || (isOneOfSome ? HEADING : /^#/).test(last))) break;
    title = last;
  }
  return { said: told(lines.join('\n')), title: isOneOfSome ? title : '' };
}

/** A tag is missing: what stands outside the others is certain, and the rest is read like an answer without any. */
function halfMarked(parts: readonly string[], isOpen: readonly boolean[], task: string): Answer {
  const from = isOpen[0] ? 1 : 0;
  const to = isOpen.at(-1) ? parts.length : parts.length - 1;
  const rest = joined(parts.slice(from, to));
  const { work, notes } = (from && parted(rest)) || partUnmarked(rest, task);
  return { work, notes: joined([...parts.slice(0, from).map(told), notes, ...parts.slice(to).map(told)]) };
}

/** By its last line "For you:". */
function parted(text: string): Answer | null {
  const lines = text.split('\n');
  const at = lines.findLastIndex((line) => /^\W*for you\W*:\W*$/i.test(line));
  return at < 0
    ? null
    : { work: joined([lines.slice(0, at).join('\n')]), notes: joined([lines.slice(at + 1).join('\n')]) };
}

const says = (line: string): boolean => /[\p{L}\p{N}]/u.test(line);

/** What stands outside the tags, without rules around it and a heading of its own. */
function told(part: string): string {
  const lines = part.split('\n');
  const from = lines.findIndex((line) => says(line) && !HEADS_NOTES.test(line));
  if (from < 0) return '';
  const notes = lines.slice(from, lines.findLastIndex(says) + 1).join('\n');
  return notes.replace(/^\W*for you\W*:[\s*_]*/i, '');
}

const joined = (parts: readonly string[]): string =>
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

/** The whole answer, as its owner reads and edits it. */
export const readable = (text: string): string => text.replaceAll(END, '').trimEnd();

/** The owner's edits of an answer. What they write is never taken for a note unless there were some. */
export function edited(text: string, edits: string): string {
  const was = forYou(text);
  if (!was.isMarked) return edits;
  const { work, notes } = (was.notes && parted(edits)) || { work: edits.trim(), notes: '' };
  return kept(work, notes);
}

/** As an agent is told to mark it: it writes its next answer like those that it is shown. */
export const inTags = (work: string): string => `<send>\n${work}\n</send>`;

/** An earlier answer, as its agent reads it again. */
export function asWritten(text: string): string {
  if (!text.includes(END)) return text;
  const { work, notes } = forYou(text);
  return joined([inTags(work), notes && HEAD + notes]);
}
