import type { AgentJob } from '../../office/core/job.js';
import type { BusinessProfile, TeamEntry } from '../../office/core/state.js';
import { MINE } from '../../office/core/templates/index.js';
import { OUT_THERE } from './known.js';

const SHORTEST_TASK = 12;
const MOST_QUESTIONS = 3;

const any = (...some: string[]) => new RegExp(String.raw`(?<!\p{L})(?:${some.join('|')})`, 'iu');

/** The web is asked for in so many words. */
const ASKED = any(
  String.raw`look (?:\w+ ){0,3}up\b|search (?:for|the|online)|(?:check|find|search) (?:it |this )?online|on the (?:web|internet)|research|find out`,
  'recherchier|im internet|en internet|busca(?:r|me)? |recherche(?:r|z)? |cherche(?:r|z)? |cerca (?!de)|pesquis',
);

/** What stands in the shop's own books, or in nobody's. */
const OWN = any(
  String.raw`owes?\b|(?:did|have|had|were) (?:we|i)\b|do (?:we|i) have (?!to\b)|costs? us\b|(?:time|much|profit) is left\b|what['’]?s left|take us\b|(?:do|are) we (?:make|earn|spend|sell)\b|of our\b|our (?:\w+ )?(?:best|most|own|jobs?|orders?|stock|showings?|prices?|costs?)\b`,
  String.raw`(?:how many|which|when|where)\b[^.?!\n]{0,30}\b(?:orders?|invoices?|parcels?|showings?|spools?|closing)\b`,
  String.raw`latest (?:invoice|draft|version|order|offer)|(?:what|how) (?:do|should) i (?:tell|say|write|post|answer|reply)|(?:polite|nice|friendl\w+|better|shorter) (?:way|word)`,
  'schuldet|haben wir|unsere? (?:preise?|kosten|aufträge)|nos debe|nuestr[oa]s? |nous doit|nos (?:prix|commandes)|avons-nous|ci deve|nos deve',
);

export const isOwn = (ask: string): boolean => OWN.test(ask);

/** Only the world outside knows this, whatever the text is for. */
const OUTSIDE = any(
  String.raw`competitors?|trends?\b|trending|latest|news\b|current(?:ly)? (?!customers?|orders?)|going rate|market prices?|(?:housing|target) market|market for\b|average\b|median\b|(?:prices?|rates?|market) (?:this (?:week|month|year)|right now|today)`,
  String.raw`minimum wage|regulations?|laws?\b|legal(?:ly)?|allowed\b|permits?\b|licen[cs]es?\b|need insurance|building codes?|property tax|grants? for|rebates?\b|(?:tax|interest|mortgage) (?:rates?|credits?)|statistics?|customs\b`,
  String.raw`suppliers?|(?:where|places?) (?:to|can (?:i|we)) buy|in stock|reviews of|sources? (?:for|of)\b|comparable (?:homes?|listings?|sales?)`,
  'vorschrift|genehmigung|zuschuss|zuschüsse|förderung|mindestlohn|lieferant|angesagt|marktpreis|permisos?|proveedor|normativa|tendencia|fournisseur|réglement|à la mode|tendance|fornitor|fornecedor|regolament|tendenz',
);

/** Work that only needs writing, or doing. */
const WRITING = any(
  'thank(?: |-)?you|thanks',
  String.raw`reply|respond|answer (?:this|the|her|his|their|mrs?\b|ms\b)`,
  'rewrite|re-?word|rephrase|proofread|polish|shorten|make it (?:shorter|longer|friendlier)|translate',
  String.raw`summari[sz]e|outline\b|brainstorm|suggest\b|think of|come up with|turn (?:this|these|the)|plan\b|agenda|call list|print list`,
  String.raw`apolog|welcome|congratulat|birthday|condolence|follow(?: |-)?up|remind|slogans?|taglines?|headlines?|names? for\b`,
  String.raw`(?:write|draft|create|prepare|make|give me|send)\b[^.!?\n]{0,40}\b(?:emails?|reply|replies|texts?|messages?|notes?|letters?|captions?|posts?|bio|tweets?|newsletters?|scripts?|descriptions?|invoices?|estimates?|checklists?|lists?|questions|proposals?|invitations?|gift cards?|polic(?:y|ies)|greetings?)`,
  String.raw`(?<=^\s*)(?:tell|thank|send|ship|book|email|text|call|add|put|refund|change|move|cancel|schedule|ask|invoice|chase|write (?:to|an?)|make (?:our|the|this|an?))\b`,
  'schreib|antwort|danke|bedank|escrib|respond|agradec|écri[svt]|répond|remerci|scriv|ringrazi|escrev',
);

/** What a thing costs elsewhere, and what others like, use and recommend. */
const ELSEWHERE = any(
  String.raw`(?:what(?:['’]?s)?|how much|price|fair|compare)\b[^.?!\n]*\b(?:costs?|charges?|prices?|sells?|sold|rent|fees?|worth|for|run)\b|how much (?:is|are)\b|compare (?!(?:these|this|the (?:two|three|drafts?))\b)|cheap(?:er|est)\b|charging\b|an hour\b|(?:prices?|costs?|fees?|rates?|tax(?:es)?|price) (?:of|in|for|to|near|per)\b`,
  String.raw`what['’]?s new|new in|price check|(?:does|do) [^.?!\n]{2,40} require\b|in (?:fashion|style|demand)|popular|best\b(?! regards)|top \d+|worth it|better (?:than|for)|(?:food|dishwasher|skin|child|pet)[ -]safe|safe (?:for|around|on)|work(?:s|ing)? (?:best|well|for)|programs? (?:in|for)`,
  'was (?:kostet|kosten|verlangen|nehmen)|cu[aá]nto (?:cuesta|cobran|vale)|combien (?:co[uû]te|vaut|prend)|quanto (?:costa|custa|cobra)|wat kost|vad kostar|ile kosztuj',
  '(?:precio|prix|prezzo|preço|tarif) (?:medi|moyen|médi)|durchschnitt|stundenlohn',
);
const QUESTION = /\?|^\s*(?:what|which|who|where|how|is|are|do|does|did|can|find|compare)\b/i;
/** A question about this shop, this text or somebody's doings. */
const HERE =
  /(?<!\p{L})(?:we|us|our|i|me|my|mine|th(?:is|ese|at|ose)|the|he|she|him|hers?|his|did|has|had|have|was|were|still|to(?:day|morrow)|due|next week|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|how many|invoices?|orders?|customers|\d+%|wir|uns|unser\w*|mein\w*|nos|nous|notre|noi)(?!\p{L})/iu;

const sentences = (text: string) => text.split(/(?<=[.?!])\s+|\n+/);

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
  // A correction, or work on what is attached.
  return job.threadOf || job.files.length > 0 ? ASKED.test(ask) : asksOutside(ask);
}

/** Whether the answer is found on the web, not in the shop's own books or in the agent's head. */
export function asksOutside(ask: string): boolean {
  if (ASKED.test(ask)) return true;
  if (isOwn(ask)) return false;
  if (OUTSIDE.test(ask)) return true;
  if (WRITING.test(ask)) return false;
  if (ELSEWHERE.test(ask)) return true;
  const isOutThere = (one: string) => QUESTION.test(one) && !HERE.test(one);
  return (QUESTION.test(ask) && OUT_THERE.test(ask)) || sentences(ask).some(isOutThere);
}

/** What is asked for a task: its own questions when it lists several, else all of it. */
export function questionsOf({ task, rsQuestions }: AgentJob): string[] {
  if (rsQuestions?.length) return rsQuestions.slice(0, MOST_QUESTIONS);
  const questions = task
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d{1,2}[.)])/, '').trim())
    .filter((line) => line.length > 12 && line.endsWith('?'));
  return questions.length > 1 ? questions.slice(0, MOST_QUESTIONS) : [wholeQuestion(task)];
}

/** Of a web address only the site's name: links are taken out before a question is sent, also a competitor's. */
const ADDRESS = /\b(?:https?:\/\/(?:www\.)?|www\.)([a-z0-9-]+(?:\.[a-z0-9-]+)+)(?![^\s/?#]*@)[^\s<>"']*/gi;

/** Ready-made tasks end in a place for what somebody wrote. */
const PASTED = /\n\nPaste [^\n]* below:\n/;

/** Only 300 characters of a question are sent: what it is about comes first, then what is wanted. */
function wholeQuestion(task: string): string {
  const [wanted = '', ...given] = task.replace(MINE, '').replace(ADDRESS, '$1').split(PASTED);
  const about = given.join(' ').replace(/\s+/g, ' ').trim().slice(0, 170);
  return `${about && `"${about}". `}${about ? wanted.replace(/ below\b/g, '') : wanted}`
    .trim()
    .slice(0, 2000);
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
