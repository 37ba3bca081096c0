import type { AgentJob } from '../../office/core/job.js';
import type { BusinessProfile, BusinessType, TeamEntry } from '../../office/core/state.js';
import { MINE } from '../../office/core/templates/index.js';
import { ASKED, asksOutside, isOwn, TO_ANSWER } from './asks_outside.js';

const SHORTEST_TASK = 12;
const MOST_QUESTIONS = 3;

const never = ({ t3d, img }: TeamEntry) => t3d || img === true;

/** Whether the agent may look things up: so it may unless the owner says otherwise, and the task tells when. */
export const isOn = (agent: TeamEntry): boolean => !never(agent) && agent.research !== false;

/** Of the ready-made tasks, those that are about facts from the web say so in their first words. */
export const READY_LOOKS = /^(?:Research|Find|Check whether)\b/;

/** Work on words that are given: what a letter asks is no question of who has it translated. */
const REWORK =
  /^(?:(?:please|bitte|(?:can|could) you|por favor) )*(?:translate|proof-?read|spell-?check|(?:correct|fix|check) (?:(?:the|my|any|all|this) )?(?:\w+ )?(?:spelling|grammar|typos?|mistakes?|errors?|text|e-?mail|letter|message)|shorten|re-?write|re-?word|re-?phrase|polish|simplify|summari[sz]e|(?:put|say|write) (?:this|that|it) in(?:to)?\b|make (?:this|that|it|the|my)\b.* (?:more|less|\p{L}+er)\b|übersetz|korrigier|kürz|fass|traduc|tradui|corrig|résum|resum|raccourci|acort)/iu;

/** Ready-made tasks end in a place for what somebody wrote. */
const PASTED = /\n\nPaste [^\n]* below:\n/;
const GREETS =
  /^\P{L}*(?:hi|hello|hey|dear|good (?:morning|afternoon|evening|day)|(?:from|subject|von|betreff|objet|asunto|oggetto) ?:|hallo|guten|liebe|sehr geehrte|hola|bonjour|salut|buongiorno|ciao)(?![\p{L}-])/iu;
/** Customers tell, then ask. "Hi Ann!" with questions below it is the owner's. */
const TELLS = /[^.?!\n]{12}[.?!] +\S/;
/** Of a letter only this says what it is about. The rest is nobody's business. */
const WISH =
  /\?|['’]d like|(?<!\p{L})(?:need|want|look(?:ing)? for|would like|interested in|(?:quote|price|estimate) (?:for|on)|please quote|brauch|möcht|suche|angebot|cherch|voudr|devis|busc|necesit|quier|presupuesto|cerc|vorre|preventivo)/iu;
/** "Dr. Miller" and "St. Paul" end no sentence, but "12 Palm Dr. My wife" does. */
const SENTENCES =
  /(?<=[.?!])(?<!(?<!\p{L})(?:mrs?|ms|dr|st)\.(?!\s+(?:i|we|you|he|she|it|they|my|our|his|her|their|this|there|please|thanks?)(?!\p{L})))\s+|\n+/iu;
const wishesIn = (letter: string): string =>
  letter
    .split(SENTENCES)
    .filter((sentence) => WISH.test(sentence))
    .join(' ');

/** What the owner says, and what somebody else wrote below it or above it: what a letter asks is no question of the owner's. */
function parted(task: string): [ask: string, about: string] {
  const [wanted = '', ...pasted] = task.split(PASTED);
  if (pasted.length || task.includes(MINE)) return [wanted, pasted.join(' ')];
  const text = task.trim();
  const [, first = text, below = ''] = /^(.+?(?::\s|\n))\s*([^]+)$/.exec(text) ?? [];
  const [, above = '', last = text] = /^([^]+(?::\s|\n))\s*(.+)$/.exec(text) ?? [];
  const isAnswer = first.endsWith('\n') && TO_ANSWER.test(first);
  const isList = below.split('\n').every((line) => line.trim().endsWith('?'));
  if (REWORK.test(first) || GREETS.test(below) || (isAnswer && !isList))
    return [first.trim(), wishesIn(below)];
  const isAsked = TO_ANSWER.test(last) || (last.endsWith('?') && TELLS.test(above));
  if (REWORK.test(last) || (GREETS.test(above) && isAsked)) return [last, wishesIn(above)];
  // "Subject: Clips" begins no words of the owner's.
  return GREETS.exec(text)?.[0].endsWith(':') ? ['', wishesIn(text)] : [task, ''];
}

/** What the owner says themselves, without what they quote. */
export const ownersWords = (task: string): string => parted(task)[0].replace(/"[^"]*"|“[^”]*”/g, '');

/** Whether this task is looked up before the agent answers. Each look costs money and sends words out. */
export function wants(agent: TeamEntry | undefined, job: AgentJob): boolean {
  const task = job.task.trim();
  if (!agent || never(agent) || job.meshy || task.length < SHORTEST_TASK) return false;
  if (job.research) return true;
  if (!isOn(agent)) return false;
  if (task.includes(MINE.trim())) return READY_LOOKS.test(task);
  const ask = ownersWords(task);
  // A correction, or work on what is attached.
  if (job.threadOf || job.files.length > 0) return ASKED.test(ask);
  return asksOutside(ask) || asksOutside(listed(ask).join('\n'));
}

/** What is asked for a task: its own questions when it lists several, else all of it. */
export function questionsOf({ task, rsQuestions }: AgentJob, most = MOST_QUESTIONS): string[] {
  if (rsQuestions?.length) return rsQuestions.slice(0, most);
  const [ask, about] = parted(task);
  const questions = listed(ask);
  return questions.length ? questions.slice(0, most) : [wholeQuestion(ask, about)].filter(Boolean);
}

/** The questions of a list, without those that only the shop's own books answer. */
function listed(task: string): string[] {
  const questions = task
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d{1,2}[.)])/, '').trim())
    .filter((line) => line.length > 12 && line.endsWith('?'));
  return questions.length < 2 ? [] : questions.filter((question) => !isOwn(question));
}

/** Of a web address only the site's name: links are taken out before a question is sent, also a competitor's. */
const ADDRESS = /\b(?:https?:\/\/(?:www\.)?|www\.)([a-z0-9-]+(?:\.[a-z0-9-]+)+)(?![^\s/?#]*@)[^\s<>"']*/gi;

/** Only 300 characters of a question are sent: what it is about comes first, then what is wanted. */
function wholeQuestion(ask: string, pasted: string): string {
  const wanted = ask.replace(MINE, '').replace(ADDRESS, '$1');
  const about = pasted.replace(ADDRESS, '$1').replace(/\s+/g, ' ').trim().slice(0, 170);
  return `${about && `"${about}". `}${about ? wanted.replace(/ below\b/g, '') : wanted}`
    .trim()
    .slice(0, 2000);
}

const KIND: Readonly<Record<BusinessType, string>> = {
  contractor: 'home services business',
  printing3d: '3D printing shop',
  realestate: 'real estate agent',
  ecommerce: 'web shop',
  agency: 'consulting business',
};

/** The products of a price list, without their prices: "self watering planter, cable dragon". */
export function productsIn(services: unknown): string {
  return (typeof services === 'string' ? services : '')
    .split(/[\n,;]+/)
    .map((line) => line.replace(/(?:\s(?:from|up to|about|ca)\b)?\s*[-:–]?\s*[$€£]?\s*\d[^]*$/i, '').trim())
    .filter((line) => /\p{L}{3}/u.test(line))
    .join(', ');
}

/** "We ship in the US and Canada", "Ships to Spain" */
const SHIPS =
  /^(?:(?:we|i) \w+|ship(?:s|ping)?|deliver(?:s|ing|y)?|sell(?:s|ing)?) (?:all over |across |in |to |within )?/i;

/** "Desk trays by Ignatius Wole": the name is the owner's, and rare ones can't be told from a product's. */
const BY_WHOM =
  /(?:,? (?:run|made|built|\p{Ll}+ed))? by \p{Lu}[\p{L}\p{M}.'’-]*(?:(?: and| &)? \p{Lu}[\p{L}\p{M}.'’-]*)*/gu;

/** The kind of business that asks, and what it sells: "web shop: hand-stitched leather wallets, belts (in Leeds)". Many towns are also surnames. */
export function businessLine({ type, area, about, services }: BusinessProfile): string {
  const kind = KIND[type as BusinessType] ?? 'small business';
  const where = shortened(
    area
      ?.trim()
      .replace(SHIPS, '')
      .split(/[,;\n]/)[0] ?? '',
    18,
  );
  const first = /^[^.\n]*/.exec(about?.trim() ?? '')![0].replace(BY_WHOM, '');
  const sells = PERSONAL.test(first) ? productsIn(services) : first || productsIn(services);
  const room = 79 - kind.length - 2 - (where ? where.length + 6 : 0);
  const what = shortened(sells, room);
  return `${kind}${what && `: ${what}`}${where ? ` (in ${where})` : ''}`;
}

/** Cut at a word that can stand last. */
function shortened(text: string, most: number): string {
  const cut = text.length <= most ? text : text.slice(0, most + 1).replace(/[\s,]+\S*$/, '');
  return cut.replace(
    /(?:[\s,+&]+(?:to|and|or|with|of|for|in|from|since|who|the|an?|two|three|four|five|und|für|von|mit|y|de|con|para|et|\d+))*[\s,+&]*$/i,
    '',
  );
}

/** "I help people", "We are": that tells the web nothing. */
const PERSONAL = /^(?:i|we|my|our|hi|hello|welcome)\b/i;
