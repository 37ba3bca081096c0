import {
  beginsLetter,
  beginsPaper,
  firstLine,
  greets,
  isForCustomer,
  isName,
  isPaper,
  isPublished,
  isSigned,
  isSignedOwnWay,
} from './letters.js';
import type { Answer } from './for_you.js';
import { withoutMarks, withoutSources } from './owner_marks.js';
import {
  answersOwner,
  BEGINS_NOTE,
  CHATS,
  DID,
  followsPiece,
  HEADS_NOTES,
  NAMES_LETTER,
  OPENS,
  speaksOfIt,
  TO_READERS,
} from './owner_words.js';

/** A longer line is signed on. */
const RULE = /^[ \t]*(?:[-*=—–]{3,}|_{3,9}|⸻)\s*$/;
export const HEADING = /^(?:#{1,6} .*|\*\*[^*\n]+\*\*:?)\s*$/;
/** "## For you" on a web page: the owner's notes have a colon. */
const HEADS_PART = /^[ \t#*_]*for you[ \t*_]*$/i;
/** No headline or address above a greeting does. */
const SAYS_I = /(?<!\p{L})(?:I(?:['’](?:d|ve|m|ll))?|[Ii]ch)(?= \p{Ll})[^]*[.:!]\s*$/u;
/** Not "For later:" or "For your website:" among the notes. */
const FOR_OTHERS =
  /^for (?:us|him|her|them|our|(?:the|your) (?:little|kids?|child|children|dogs?|pets?|family|friends?|guests?|partner|team))\b[^:\n]{0,30}:/i;
/** "**Post 2:** Ghosts!" An order or invoice with its number may stand in the notes. */
const NUMBERED =
  /^[#*_ ]*(ad|caption|day|draft|e-?mail|letter|message|option|part|post|reply|response|text|tweet|version|week) (\d+|[a-e])[ *_]*(?:[:(–—]|\n|$)/i;
export const LABEL = /^[^\n]{2,60}:[*_]*\s*$/;

/** Parts an answer whose model didn't mark what goes out, by how models speak to the owner and letters end. */
export function partUnmarked(text: string, task = ''): Answer {
  const blocks = blocksOf(text);
  const properly = blocks.findLastIndex((block, i) => isSigned(block, blocks[i + 1]));
  const endsLetter = (block: string, i: number) =>
    isSigned(block, blocks[i + 1]) || (i > properly && isSignedOwnWay(block));
  const lastSigned = blocks.findLastIndex(endsLetter);
  const isPublic = isPublished(task);
  const isToReaders = (block: string, i: number) =>
    ((isPublic || i < lastSigned) && TO_READERS.test(block) && !speaksOfIt(block)) ||
    (isPublic && isPartOfPage(blocks, i)) ||
    isOneOfParts(blocks, i);
  // Where the notes stand as they were asked for, what is above them is the customer's in case of doubt.
  const notesAt = blocks.findLastIndex(
    (block, i) => !isToReaders(block, i) && noteHead(block, i < lastSigned) !== '',
  );
  const areLast = !blocks.some((_, i) => i > notesAt && beginsPiece(blocks, i));
  const isTold = (i: number) => areLast && i < notesAt;
  const isHeaded = HEADS_NOTES.test(firstLine(blocks[notesAt] ?? ''));
  const parts = { work: [] as string[], notes: [] as string[] };
  let part: keyof typeof parts = 'work';
  let paper = false;
  /** A note that nothing announced: its paper may go on below it. */
  let isAside = false;
  let letter: 'none' | 'open' | 'signed' = 'none';
  /** "**Care guide**" below the signature: its "Tip:" is the customer's. */
  let isEnclosed = false;
  blocks.forEach((block, i) => {
    // "A little something just for you:"
    const isOwn =
      (letter === 'open' && i < lastSigned) ||
      HEADS_PART.test(firstLine(block)) ||
      (parts.work.length > 0 && /^\W*for you\W*$/i.test(firstLine(block)));
    const isGift = isOwn && isHeaded && isTold(i) && !speaksOfIt(block);
    const isBetween = letter === 'signed' && beginsPiece(blocks, i + 1);
    const head =
      isGift || isToReaders(block, i)
        ? ''
        : noteHead(block, !isBetween && (i < lastSigned || (isHeaded && isTold(i))));
    if (head) {
      part = 'notes';
      isAside = false;
      // "(For you: ...)" and "*For you: ...*" end with the sign that they began with.
      const isOpen = head.match(/[(*_]+/g)?.length === 1;
      parts.notes.push(block.slice(head.length).replace(isOpen ? /[)*_]+\s*$/ : '', ''));
      return;
    }
    if (!parts.work.length && isOpening(blocks, i)) {
      part = 'work';
      if (DID.test(block) || speaksOfIt(block)) parts.notes.push(block);
      return;
    }
    // The owner also asked something: that is no part of the letter below it.
    if (!parts.work.length && isTalk(blocks, i, notesAt, isPublic)) {
      part = 'notes';
      parts.notes.push(block);
      return;
    }
    // "Email 3: only if she answers." is one of the last notes.
    const mayGoOn = i < notesAt || !isHeaded || HEADING.test(firstLine(block));
    if (beginsPiece(blocks, i) || (mayGoOn && isNextOfSeries(blocks, i))) part = 'work';
    else if (part === 'notes') {
      const isTitle =
        !parts.work.length && (beginsPaper(block) || [RULE, HEADING, LABEL].some((look) => look.test(block)));
      // "**Payment terms**" or "Thank you for your order!" below a note in the middle of an estimate.
      const goesOn =
        paper &&
        isAside &&
        (HEADING.test(block) || /^\W*(?:thank|vielen dank|gracias|merci)/i.test(block)) &&
        !followsPiece(block, 'paper') &&
        !speaksOfIt(block);
      if (isTitle || goesOn || (letter === 'open' && endsLetter(block, i))) part = 'work';
    } else if (
      (letter === 'signed' && followsPiece(block, isTold(i) || isEnclosed ? 'told' : 'letter')) ||
      (paper && followsPiece(block, 'paper')) ||
      (isPublic && followsPiece(block, 'article')) ||
      (i === blocks.length - 1 &&
        !isOneOfSeveral(blocks, i) &&
        (followsPiece(block, 'end') ||
          ((isPublic || blocks.filter(greets).length > 1) && followsPiece(block, 'drafts')) ||
          (letter === 'open' && isName(above(blocks, i)) && followsPiece(block, 'letter')))) ||
      (letter === 'signed' && isApart(blocks, i))
    ) {
      part = 'notes';
      isAside = true;
    }
    parts[part].push(block);
    if (part === 'notes') return;
    if (isPaper(block) && (parts.work.length === 1 || letter === 'signed')) {
      paper = true;
      letter = 'none';
    }
    isEnclosed = letter === 'signed' && (isEnclosed || HEADING.test(block));
    if (beginsLetter(block)) letter = 'open';
    if (letter === 'open' && endsLetter(block, i)) letter = 'signed';
  });

  const said = joined(parts.notes);
  const { work, marked } = withoutMarks(joined(parts.work), said);
  // An answer that is all for the owner has nothing to leave out.
  if (!work) return { work: text, notes: '' };
  const toCheck =
    marked.length > 0 && ['Check before you send:', ...marked.map((line) => `- ${line}`)].join('\n');
  return {
    work: isPublic || isForCustomer(work) ? withoutSources(work) : work,
    notes: [said, toCheck].filter(Boolean).join('\n\n'),
  };
}

/** Whether a letter begins here, with the heading or rule above it. */
function beginsPiece(blocks: readonly string[], i: number): boolean {
  const block = blocks[i] ?? '';
  if (beginsLetter(block)) return true;
  const [label = '', ...rest] = block.split('\n');
  if (rest.length && [HEADING, LABEL].some((look) => look.test(label)) && beginsLetter(rest.join('\n')))
    return true;
  const below = blocks[RULE.test(blocks[i + 1] ?? '') ? i + 2 : i + 1] ?? '';
  return beginsLetter(below) && [RULE, HEADING, LABEL].some((look) => look.test(block));
}

/** What is said to the owner above a letter or paper: an answer, or what a rule or "Here's the estimate:" sets apart. */
function isTalk(blocks: readonly string[], i: number, notesAt: number, isPublic: boolean): boolean {
  const block = blocks[i]!;
  const isWork = (at: number) =>
    beginsLetter(blocks[at] ?? '') || ((notesAt < 0 || at < notesAt) && beginsPaper(blocks[at] ?? ''));
  const next = blocks.findIndex((_, at) => at > i && isWork(at));
  if (next < 0 || isWork(i)) return false;
  const isLetter = beginsLetter(blocks[next]!);
  const above = blocks.slice(i + 1, next).filter((one) => !RULE.test(one));
  // "**Contract**" may also head a part of a longer answer.
  if (answersOwner(block) && !/^(?:yes|no), we\b/i.test(block)) return isLetter || above.length < 2;
  // "I'd keep this one firm, since your terms say so."
  if (!isPublic && isLetter && i === 0 && !above.length && SAYS_I.test(block)) return true;
  const isProse = /^\p{L}.*[.:!]\s*$/u.test(block) && !isPaper(block);
  // "Thank you for the chance to bid on your fence." introduces the paper to its customer.
  const isToCustomer = !isLetter && /^(?:thank|we\b|please|it was (?:an?|great|nice)\b)/i.test(block);
  if (!isProse || isToCustomer || above.length > 2) return false;
  // "You are within the usual prices.", "**Reply to Mr. Lee:**", "Hi Mr. Lee,"
  const isNamed = isLetter && above.length === 1 && i === 0 && LABEL.test(above[0]!);
  return above.length ? isNamed || OPENS.test(above.at(-1)!) : i === 0 && RULE.test(blocks[next - 1]!);
}

/** "Here's the reply:" or "Draft reply:" above the only letter. Above one of several it says which that is. */
function isOpening(blocks: readonly string[], i: number): boolean {
  const [block = '', next = ''] = blocks.slice(i, i + 2);
  if (!next) return false;
  const isAbove = RULE.test(next) || beginsPiece(blocks, i + 1);
  if (DID.test(block) || speaksOfIt(block)) return isAbove || isPaper(next);
  // "Here's the latest from our workshop."
  if (OPENS.test(block))
    return (
      CHATS.test(block) ||
      (!/\b(?:our|us|we)\b/i.test(block) && (isAbove || (isPaper(next) && !/\byour\b/i.test(block))))
    );
  const isLabel =
    NAMES_LETTER.test(block) && (HEADING.test(block) || LABEL.test(block)) && beginsLetter(next);
  return (
    isLabel &&
    !blocks.some((_, at) => at > i + 1 && beginsPiece(blocks, at) && !beginsLetter(blocks[at - 1]!))
  );
}

const above = (blocks: readonly string[], i: number): string =>
  blocks.slice(0, i).findLast((block) => !RULE.test(block)) ?? '';

/** "## For you" above "## Visit us" */
function isPartOfPage(blocks: readonly string[], i: number): boolean {
  const [line = '', hashes] = /^(#+ ).*/.exec(blocks[i]!) ?? [];
  return (
    hashes !== undefined &&
    HEADS_PART.test(line) &&
    blocks.some((block, at) => at > i && block.startsWith(hashes))
  );
}

/** Whether the head names somebody whom the piece speaks to, and not who runs the business. */
function isOneOfParts(blocks: readonly string[], i: number): boolean {
  const line = firstLine(blocks[i]!);
  const others = blocks.filter((_, at) => at !== i);
  // A contract has its "Owner: ____" to sign.
  if (/\bowner\b/i.test(line))
    return beginsPaper(blocks[0]!) && others.some((block) => /\b(?:the owner|owner:)/i.test(block));
  if (i === 0 || others.some((block, at) => isSigned(block) || (at >= i && beginsLetter(block))))
    return false;
  // "How to send us your file"
  if (/\bbefore (?:you )?send/i.test(line))
    return others.some((block) => /\b(?:how to send|send (?:us|me) your|after you send)\b/i.test(block));
  // "**For you:**" above "**For your kids:**"
  const sign = /^([#*_ ]*)for you\b(?! only)/i.exec(line)?.[1];
  const below = blocks.slice(i).join('\n').split('\n').slice(1);
  return (
    sign !== undefined &&
    !speaksOfIt(blocks[i]!) &&
    below.some((one) => one.startsWith(sign) && FOR_OTHERS.test(one.slice(sign.length)))
  );
}

/** "---", and below it "If they don't answer, I can write again.": a quote's terms name nobody. */
function isApart(blocks: readonly string[], i: number): boolean {
  const [line, ...rest] = blocks[i]!.split('\n');
  const said = RULE.test(line!) ? rest.join('\n') : RULE.test(blocks[i - 1] ?? '') ? blocks[i]! : '';
  return (
    i === blocks.length - 1 &&
    /(?<!\p{L})(?:I(?:['’]d| can| could| would)|[Ii]ch (?:kann|könnte|würde)|kann ich)(?!\p{L})/u.test(
      said,
    ) &&
    /[.!?][*_)]*\s*$/.test(said) &&
    !/^\W*p\.? ?s\b/i.test(said)
  );
}

/** "**Post 2**" below the notes for the first. Notes that go through both begin with the first again. */
function isNextOfSeries(blocks: readonly string[], i: number): boolean {
  const numbered = (at: number) => NUMBERED.exec(blocks[at]!) ?? [];
  const [, kind, number] = numbered(i);
  const before = blocks.flatMap((_, at) => (at < i && numbered(at)[1] === kind ? numbered(at)[2] : []));
  return kind !== undefined && before.length > 0 && !before.includes(number);
}

/** Each of three posts has its "Photo idea:". */
function isOneOfSeveral(blocks: readonly string[], i: number): boolean {
  const [label = ''] = /^[^:\n]+:/.exec(blocks[i]!) ?? [];
  return label !== '' && blocks.some((block, at) => at < i && block.startsWith(label));
}

/** The words that begin the owner's notes. Beside others they may be the letter's own: "For you: 10% off". */
function noteHead(block: string, isInLetter: boolean): string {
  const line = firstLine(block);
  if (HEADS_NOTES.test(line)) return line;
  const [head = ''] = BEGINS_NOTE.exec(block) ?? [];
  return isInLetter && !speaksOfIt(block) ? '' : head;
}

/**
 * Paragraphs with the empty lines below them. Code is one. The last line "For you:" begins one, as does a note on the
 * last line or right below a signature.
 */
function blocksOf(text: string): string[] {
  const lines = text.split('\n');
  const last = lines.findLastIndex((line) => HEADS_NOTES.test(line));
  const end = lines.findLastIndex((line) => line.trim());
  const blocks: string[][] = [];
  // "For him: a mug", and below it "For you: a planter"
  const isOneOfSome = (i: number) => /^\W*for\b[^:]*:/i.test(lines[i - 1] ?? '');
  const isNote = (line: string, i: number) =>
    BEGINS_NOTE.test(line) &&
    ((i === end && !isOneOfSome(i)) || isSigned(blocks.slice(-2).flat().join('\n')));
  let code = false;
  let isNew = true;
  lines.forEach((line, i) => {
    if (!code && line.trim() && (isNew || i === last || isNote(line, i))) blocks.push([]);
    blocks.at(-1)?.push(line);
    if (/^[ \t]*(?:```|~~~)/.test(line)) code = !code;
    isNew = !code && !line.trim();
  });
  return blocks.map((block) => block.join('\n'));
}

/** Without the rules that set the two parts apart. */
function joined(blocks: readonly string[]): string {
  const from = blocks.findIndex((block) => !RULE.test(block));
  const to = blocks.findLastIndex((block) => !RULE.test(block));
  return blocks
    .slice(Math.max(0, from), to + 1)
    .join('\n')
    .replace(/^\n+/, '')
    .trimEnd();
}
