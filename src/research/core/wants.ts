import type { AgentJob } from '../../office/core/job.js';
import type { BusinessProfile, TeamEntry } from '../../office/core/state.js';
import { MINE } from '../../office/core/templates/index.js';

const SHORTEST_TASK = 12;
const MOST_QUESTIONS = 3;

const words = (...some: string[]) => new RegExp(String.raw`\b(?:${some.join('|')})`, 'i');

/** Agents whose whole work is facts from outside. */
const RESEARCHER = words('market|research|scout|trend|competitor|supplier');

/** Work that only needs writing. */
const WRITING = words(
  'thank(?: |-)?you|thanks',
  'reply|respond|answer (?:this|the|her|his|their)',
  'rewrite|re-?word|rephrase|proofread|polish|shorten|make it (?:shorter|longer|friendlier)|translate',
  'summari[sz]e (?:this|the|these|my)',
  'apolog|welcome|congratulat|birthday|condolence|follow(?: |-)?up',
  String.raw`(?:write|draft|create|prepare|make)\b[^.!?\n]{0,40}\b(?:emails?|reply|replies|texts?|messages?|notes?|letters?|captions?|posts?|bio|tweets?|newsletters?|scripts?|descriptions?|invoices?|checklists?|polic(?:y|ies)|greetings?)`,
);

/** The web is asked for in so many words. */
const ASKED = words(
  String.raw`look (?:\w+ ){0,3}up\b|search (?:for|the|online)|(?:check|find|search) (?:it |this )?online|on the (?:web|internet)|research|find out`,
);

/** Only the world outside knows this, whatever the text is for. */
const OUTSIDE = words(
  String.raw`competitors?|trends?\b|trending|latest|news\b|current(?:ly)? (?!customers?|orders?)|going rate|market prices?`,
  String.raw`minimum wage|regulations?|laws?\b|legal(?:ly)?|permits?\b|building codes?|tax rates?|interest rates?|statistics?`,
  String.raw`suppliers?|where (?:to|can (?:i|we)) buy|in stock|reviews of|sources?\b`,
);

/** This may be about the shop itself, too: not worth a look where a text is all that is wanted. */
const MAYBE = words(
  String.raw`(?:prices?|pricing|costs?|charges?|how much|deals?|popular|demand|compare|comparison|best|top \d+|20[23]\d)\b`,
  String.raw`this (?:week|month|year)|recent(?:ly)?\b|new (?:printer|material|filament)s?\b`,
);

const never = ({ t3d, img }: TeamEntry) => t3d || img === true;

/** Whether the agent may look things up: so it may unless the owner says otherwise, and the task tells when. */
export const isOn = (agent: TeamEntry): boolean => !never(agent) && agent.research !== false;

/** Of the ready-made tasks, those that are about facts from the web say so in their first words. */
const READY_LOOKS = /^(?:Research|Find|Check whether)\b/;

/** Whether this task is looked up before the agent answers. Each look costs money and sends words out. */
export function wants(agent: TeamEntry | undefined, job: AgentJob): boolean {
  const task = job.task.trim();
  if (!agent || never(agent) || job.meshy || task.length < SHORTEST_TASK) return false;
  if (job.research) return true;
  if (!isOn(agent)) return false;
  if (task.includes(MINE.trim())) return READY_LOOKS.test(task);
  // What a customer wrote below it is no question of the owner's.
  const ask = task.split(PASTED)[0]!.replace(/"[^"]*"|“[^”]*”/g, '');
  if (ASKED.test(ask)) return true;
  // A correction, or work on what is attached.
  if (job.threadOf || job.files.length > 0) return false;
  if (OUTSIDE.test(ask)) return true;
  return !WRITING.test(ask) && (MAYBE.test(ask) || RESEARCHER.test(`${agent.role} ${agent.name}`));
}

/** What is asked for a task: its own questions when it lists several, else all of it. */
export function questionsOf({ task, rsQuestions }: AgentJob): string[] {
  if (rsQuestions?.length) return rsQuestions.slice(0, MOST_QUESTIONS);
  const questions = task
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d{1,2}[.)])/, '').trim())
    .filter((line) => line.length > 12 && line.endsWith('?'))
    .map((line) => withoutPeople(line))
    .filter(Boolean);
  return questions.length > 1 ? questions.slice(0, MOST_QUESTIONS) : [wholeQuestion(task)];
}

/** Of a web address only the site's name: links are taken out before a question is sent, also a competitor's. */
const ADDRESS = /\b(?:https?:\/\/(?:www\.)?|www\.)([a-z0-9-]+(?:\.[a-z0-9-]+)+)(?![^\s/?#]*@)[^\s<>"']*/gi;

/** Ready-made tasks end in a place for what somebody wrote. */
const PASTED = /\n\nPaste [^\n]* below:\n/;

/** Only 300 characters of a question are sent: what it is about comes first, then what is wanted, and nothing else. */
function wholeQuestion(task: string): string {
  const [wanted = '', ...given] = task.replace(MINE, '').replace(ADDRESS, '$1').split(PASTED);
  const about = withoutPeople(given.join('\n')).slice(0, 170).trim();
  if (!about) return wanted.replace(WHOSE, 'a ').trim().slice(0, 2000);
  return `"${about}". ${wanted.trim().replace(/ below\b/g, '')}`.slice(0, 2000);
}

const PERSON =
  /\b(?:he|she|him|his|hers?|mr|mrs|ms|owner|husband|wife|mum|mom|dad|ask for|speak to|contact)\b/i;
/** "Pat Harlan", standing alone. */
const ONLY_A_NAME = /^\p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+){1,2}$/u;

/** "Mike Olson's deck", "Karen's kitchen"; not "Valentine's day". */
const WHOSE =
  /\b(?!Valentine|Mother|Father|New|Saint|Santa)\p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+)?['’]s (?=\p{Ll})/gu;

/** Leaves out each sentence, or part in brackets, that speaks of somebody. */
function withoutPeople(text: string): string {
  return text
    .replace(WHOSE, 'a ')
    .replace(/\([^()]*\)/g, (part) => (ONLY_A_NAME.test(part.slice(1, -1)) || PERSON.test(part) ? '' : part))
    .split(/(?<=[.!?])\s+|\n+/)
    .map((sentence) => sentence.trim())
    .filter(
      (sentence) => sentence && !PERSON.test(sentence) && !ONLY_A_NAME.test(sentence.replace(/[.!?]$/, '')),
    )
    .join(' ');
}

const KIND: Readonly<Record<string, string>> = {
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

/** "We ship in the US and Canada" */
const SHIPS = /^(?:we|i) \w+ (?:all over |across |in |to |within )?/i;

/** The kind of business that asks, and what it sells: "web shop: hand-stitched leather wallets, belts (Leeds)". */
export function businessLine({ type, area, about, services }: BusinessProfile): string {
  const kind = KIND[type] ?? 'small business';
  const where = shortened(
    area
      ?.trim()
      .replace(SHIPS, '')
      .split(/[,;\n]/)[0] ?? '',
    18,
  );
  const first = /^[^.\n]*/.exec(about?.trim() ?? '')![0];
  const sells = PERSONAL.test(first) ? productsIn(services) : first || productsIn(services);
  const room = 79 - kind.length - 2 - (where ? where.length + 3 : 0);
  const what = shortened(sells, room);
  return `${kind}${what && `: ${what}`}${where ? ` (${where})` : ''}`;
}

/** Cut at a word that can stand last. */
function shortened(text: string, most: number): string {
  const cut = text.length <= most ? text : text.slice(0, most + 1).replace(/[\s,]+\S*$/, '');
  return cut.replace(/(?:[\s,+&]+(?:to|and|or|with|of|for|in|from|since|who|the|an?|\d+))*[\s,+&]*$/i, '');
}

/** "I help people", "We are": that tells the web nothing. */
const PERSONAL = /^(?:i|we|my|our|hi|hello|welcome)\b/i;
