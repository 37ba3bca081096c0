import type { AgentJob } from '../../office/core/job.js';
import type { BusinessProfile, BusinessType, TeamEntry } from '../../office/core/state.js';
import { MINE } from '../../office/core/templates/index.js';
import { ASKED, asksOutside, isOwn, TO_ANSWER } from './asks_outside.js';

const SHORTEST_TASK = 12;
const MOST_QUESTIONS = 3;

const cannotLookUp = ({ t3d, img }: TeamEntry) => t3d || img === true;

/** Whether the agent may look things up. It may, unless the owner has turned this off. */
export const isOn = (agent: TeamEntry): boolean => !cannotLookUp(agent) && agent.research !== false;

/** Matches the ready-made tasks that need facts from the web: they begin with these words. */
export const READY_LOOKS = /^(?:Research|Find|Check whether)\b/;

/** Requests to change a given text, for example to translate a letter. Questions in that text are not looked up. */
const REWORK =
  /^(?:(?:please|bitte|(?:can|could) you|por favor|kan du) )*(?:translate|proof-?read|spell-?check|(?:correct|fix|check) (?:(?:the|my|any|all|this) )?(?:\w+ )?(?:spelling|grammar|typos?|mistakes?|errors?|text|e-?mail|letter|message)|shorten|re-?write|re-?word|re-?phrase|polish|simplify|summari[sz]e|(?:put|say|write) (?:this|that|it) in(?:to)?\b|make (?:this|that|it|the|my)\b.* (?:more|less|\p{L}+er)\b|übersetz|korrigier|kürz|fass|traduc|tradui|corrig|résum|resum|raccourci|acort|vertaal|verbeter|herschrijf|traduz|corrij|reescrev|encurt|översätt|rätta|korrigera|korta|sammanfatta|przetłumacz|popraw|skróć)/iu;

/** Separates a ready-made task from the text that the owner has pasted below it, such as a customer's letter. */
const PASTED = /\n\nPaste [^\n]* below:\n/;
const GREETS =
  /^\P{L}*(?:hi|hello|hey|dear|good (?:morning|afternoon|evening|day)|(?:from|subject|von|betreff|objet|asunto|oggetto|van|onderwerp|assunto|de|från|ämne) ?:|hallo|hoi|hej|(?:beste|bästa|kära) [\p{L} ]{2,30},|geachte|guten|liebe|sehr geehrte|hola|bonjour|salut|buongiorno|ciao|ol[áa]|oi|bom dia|boa (?:tarde|noite)|car[oa] [\p{L} ]{2,30},|exm[oa]s?|dzie[nń] dobry|szanown[aiy]|witam|cze[sś][cć])(?![\p{L}-])/iu;
/**
 * Matches a sentence with another one behind it, as in a customer's message. "Hi Ann!" is too short to match, so a
 * question right after it counts as the owner's.
 */
const TELLS = /[^.?!\n]{12}[.?!] +\S/;
/**
 * Matches a few words before a "!" or a comma at a line's end, as in "Szanowna Pani,". Letters in all languages begin
 * like this, but so do lists and requests, such as "New trends! Which ones sell?"
 */
const OPENS = /^\P{L}*[\p{L}.’-]+(?: [\p{L}.’-]+){0,3} ?(?:!\s|,\s*\n)/u;
const looksLikeLetter = (text: string): boolean => OPENS.test(text) && TELLS.test(text);
/** Whether a text is a letter that begins with "Ann,". Owners' own requests rarely look like this. */
const isToSomebody = (text: string): boolean =>
  looksLikeLetter(text) && OPENS.exec(text)![0].trimEnd().endsWith(',');
/** Finds the sentences of a letter that say what its writer wants. The rest is private and isn't sent. */
const WISH =
  /\?|['’]d like|(?<!\p{L})(?:need|want|look(?:ing)? for|would like|interested in|(?:quote|price|estimate) (?:for|on)|please quote|brauch|möcht|suche|angebot|cherch|voudr|devis|busc|necesit|quier|presupuesto|cerc|vorre|preventivo|precis[ao]|gostaria|gostava|quero|queria|orçamento)/iu;
/**
 * Splits a text into sentences. "Dr. Miller" and "St. Paul" don't end one at the point, but "12 Palm Dr. My wife"
 * does.
 */
const SENTENCES =
  /(?<=[.?!])(?<!(?<!\p{L})(?:mrs?|ms|dr|st)\.(?!\s+(?:i|we|you|he|she|it|they|my|our|his|her|their|this|there|please|thanks?)(?!\p{L})))\s+|\n+/iu;
const wishesIn = (letter: string): string =>
  letter
    .split(SENTENCES)
    .filter((sentence) => WISH.test(sentence))
    .join(' ');

/**
 * Separates the owner's request from a text by somebody else above or below it, such as a letter. Questions in that
 * text aren't the owner's, so they aren't looked up.
 */
function separate(task: string): [ask: string, about: string] {
  const [wanted = '', ...pasted] = task.split(PASTED);
  if (pasted.length || task.includes(MINE)) return [wanted, pasted.join(' ')];
  const text = task.trim();
  const [, first = text, below = ''] = /^(.+?(?::\s|\n))\s*([^]+)$/.exec(text) ?? [];
  // The last line stays whole: "Answer: 18 dollars" is one request.
  const [, above = '', last = text] = /^([^]+\n)\s*(.+)$/.exec(text) ?? /^(.+:\s)\s*(.+)$/.exec(text) ?? [];
  const isAnswer = first.endsWith('\n') && TO_ANSWER.test(first);
  const isList = below.split('\n').every((line) => line.trim().endsWith('?'));
  const isLetter =
    isToSomebody(below) || (first.endsWith(':\n') && looksLikeLetter(below) && !asksOutside(first));
  if (REWORK.test(first) || GREETS.test(below) || (isAnswer && !isList) || isLetter)
    return [first.trim(), wishesIn(below)];
  const isAsked = TO_ANSWER.test(last) || (last.endsWith('?') && TELLS.test(above));
  const isAnswered =
    above.endsWith('\n\n') &&
    (isToSomebody(above) ? isAsked : looksLikeLetter(above) && TO_ANSWER.test(last));
  if (REWORK.test(last) || (GREETS.test(above) && isAsked) || isAnswered) return [last, wishesIn(above)];
  // A text that begins with "Subject: Clips" is an email that somebody else wrote.
  return GREETS.exec(text)?.[0].endsWith(':') ? ['', wishesIn(text)] : [task, ''];
}

/** Returns the owner's own request, without quoted texts. */
export const ownersWords = (task: string): string => separate(task)[0].replace(/"[^"]*"|“[^”]*”/g, '');

/**
 * Whether to look up facts on the web before the agent answers. Each lookup costs money and sends some of the task's
 * words out.
 */
export function wants(agent: TeamEntry | undefined, job: AgentJob): boolean {
  const task = job.task.trim();
  if (!agent || cannotLookUp(agent) || job.meshy || task.length < SHORTEST_TASK) return false;
  if (job.research) return true;
  if (!isOn(agent)) return false;
  if (task.includes(MINE.trim())) return READY_LOOKS.test(task);
  const ask = ownersWords(task);
  // Corrections and tasks with attached files only need the web if the owner asks for it.
  if (job.threadOf || job.files.length > 0) return ASKED.test(ask);
  return asksOutside(ask) || asksOutside(listed(ask).join('\n'));
}

/** Returns the questions to look up for a task: those that it lists, or the whole task as one question. */
export function questionsOf({ task, rsQuestions }: AgentJob, most = MOST_QUESTIONS): string[] {
  if (rsQuestions?.length) return rsQuestions.slice(0, most);
  const [ask, about] = separate(task);
  const questions = listed(ask);
  return questions.length ? questions.slice(0, most) : [wholeQuestion(ask, about)].filter(Boolean);
}

/**
 * Returns the questions that a task lists, without those that only the shop's own records can answer. A list has at
 * least two.
 */
function listed(task: string): string[] {
  const questions = task
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d{1,2}[.)])/, '').trim())
    .filter((line) => line.length > 12 && line.endsWith('?'));
  return questions.length < 2 ? [] : questions.filter((question) => !isOwn(question));
}

/**
 * Matches a web address, which is replaced with the site's name. Links are removed before a question is sent, but a
 * competitor's name is needed to look it up.
 */
const ADDRESS = /\b(?:https?:\/\/(?:www\.)?|www\.)([a-z0-9-]+(?:\.[a-z0-9-]+)+)(?![^\s/?#]*@)[^\s<>"']*/gi;

/** Puts the subject before the request, because only the first 300 characters are sent. */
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

/** Returns the products of a price list, without their prices: "self watering planter, cable dragon". */
export function productsIn(services: unknown): string {
  return (typeof services === 'string' ? services : '')
    .split(/[\n,;]+/)
    .map((line) => line.replace(/(?:\s(?:from|up to|about|ca)\b)?\s*[-:–]?\s*[$€£]?\s*\d[^]*$/i, '').trim())
    .filter((line) => /\p{L}{3}/u.test(line))
    .join(', ');
}

/** The words before the area in "We ship in the US and Canada" and "Ships to Spain". */
const SHIPS =
  /^(?:(?:we|i) \w+|ship(?:s|ping)?|deliver(?:s|ing|y)?|sell(?:s|ing)?) (?:all over |across |in |to |within )?/i;

/**
 * The owner's name in "Desk trays by Ignatius Wole". It is removed here, because rare names can't be told from a
 * product's name later.
 */
const BY_WHOM =
  /(?:,? (?:run|made|built|\p{Ll}+ed))? by \p{Lu}[\p{L}\p{M}.'’-]*(?:(?: and| &)? \p{Lu}[\p{L}\p{M}.'’-]*)*/gu;

/** A town, and the state or country after it: prices and permits in Portland, Maine aren't those in Oregon. */
const PLACE = /^(?:[Gg]reater )?([^,;\n]*)(?:, ?(\p{Lu}[\p{L}.]*\p{L}(?: \p{Lu}\p{L}+)?))?/u;

/**
 * Describes the business for a lookup: "web shop: hand-stitched leather wallets, belts (in Leeds)". The "in" shows
 * that Leeds is a town: many towns are also surnames, and those are removed.
 */
export function businessLine({ type, area, about, services }: BusinessProfile): string {
  const kind = KIND[type as BusinessType] ?? 'small business';
  const [, town = '', region] = PLACE.exec(area?.trim().replace(SHIPS, '') ?? '')!;
  const where = [shortened(town, 18), region].filter(Boolean).join(', ');
  const firstSentence = /^[^.\n]*/.exec(about?.trim() ?? '')![0].replace(BY_WHOM, '');
  const sells = PERSONAL.test(firstSentence) ? productsIn(services) : firstSentence || productsIn(services);
  const room = 79 - kind.length - 2 - (where ? where.length + 6 : 0);
  const products = shortened(sells, room);
  return `${kind}${products && `: ${products}`}${where ? ` (in ${where})` : ''}`;
}

/** Shortens a text without leaving a word like "with" or "and" at its end. */
function shortened(text: string, most: number): string {
  const cut = text.length <= most ? text : text.slice(0, most + 1).replace(/[\s,]+\S*$/, '');
  return cut.replace(
    /(?:[\s,+&]+(?:to|and|or|with|of|for|in|from|since|who|the|an?|two|three|four|five|und|für|von|mit|y|de|con|para|et|\d+))*[\s,+&]*$/i,
    '',
  );
}

/** Texts that begin like "I help people" or "We are". They don't say what the business sells. */
const PERSONAL = /^(?:i|we|my|our|hi|hello|welcome)\b/i;
