import type { AgentJob } from '../../office/core/job.js';
import type { BusinessProfile, TeamEntry } from '../../office/core/state.js';
import { TEMPLATES } from '../../office/core/templates/index.js';

const SHORTEST_TASK = 12;
const MOST_QUESTIONS = 3;

/** Agents whose work needs current facts. */
const DEFAULT_ON =
  /estimat|pric|\bmarket\b|listing|etsy|sales|competitor|research|scout|trend|seo|troubleshoot|cma|social|outreach|material/i;

/** Work that only needs writing. */
const WRITING = new RegExp(
  String.raw`\b(?:${[
    'thank(?: |-)?you|thanks',
    'reply|respond|answer (?:this|the|her|his|their)',
    'rewrite|re-?word|rephrase|proofread|polish|shorten|make it (?:shorter|longer|friendlier)|translate',
    'summari[sz]e (?:this|the|these|my)',
    'apolog|welcome|congratulat|birthday|condolence|follow(?: |-)?up',
    'write (?:(?:an?|the|my) )?(?:email|reply|text|message|note|caption|post|bio|tweet)',
  ].join('|')})`,
  'i',
);

/** The task itself asks for current facts. */
const NEEDS = new RegExp(
  String.raw`\b(?:${[
    'prices?|pricing|costs?|charges?|how much|deals?',
    'trends?|trending|popular|demand|competitors?|market|compare|comparison|best|top \\d+|reviews of',
    'current(?:ly)?|latest|recent(?:ly)?|news|this (?:week|month|year)|today|20[23]\\d',
    'suppliers?|where to buy|where can i buy|in stock',
    'statistics?|regulations?|laws?|codes?|permits?|rules?',
    'look (?:it |this )?up|research|find out|sources?',
    'new (?:printer|material|filament)s?',
  ].join('|')})\b`,
  'i',
);

function defaultOn({ web, role, name }: TeamEntry): boolean {
  return web || DEFAULT_ON.test(`${role} ${name}`);
}

const never = ({ t3d, img }: TeamEntry) => t3d || img === true;

/** Whether the agent may look things up: the owner's choice, else what its job suggests. */
export function isOn(agent: TeamEntry): boolean {
  return !never(agent) && (agent.research ?? defaultOn(agent));
}

/** Whether this task is looked up before the agent answers. */
export function wants(agent: TeamEntry | undefined, job: AgentJob): boolean {
  const task = job.task.trim();
  if (!agent || never(agent) || job.meshy || task.length < SHORTEST_TASK) return false;
  if (job.research) return true;
  if (!isOn(agent)) return false;
  const needs = NEEDS.test(task);
  return needs || (defaultOn(agent) && !WRITING.test(task));
}

/** What is asked for a task: its own questions when it lists several, else all of it. */
export function questionsOf({ task, rsQuestions }: AgentJob): string[] {
  if (rsQuestions?.length) return rsQuestions.slice(0, MOST_QUESTIONS);
  const questions = task
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d{1,2}[.)])/, '').trim())
    .filter((line) => line.length > 12 && line.endsWith('?'));
  return questions.length > 1 ? questions.slice(0, MOST_QUESTIONS) : [task.trim().slice(0, 2000)];
}

/** The kind of business that asks: "3D printing business (Maple Street)". */
export function businessLine({ type, area }: BusinessProfile): string {
  const where = area?.trim().slice(0, 40).trimEnd();
  return (TEMPLATES[type]?.label ?? 'small business') + (where ? ` (${where})` : '');
}
