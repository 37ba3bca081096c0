import { gemName, gemWhy } from '../../core/gemini.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';

const REPEAT_MS = 30 * 60_000;

let said = '';
let saidAt = 0;

/** Says that another Gemini model did the work; the same news at most every half hour. */
export function gemSwitched(switched: { from: string; why: string }, used: string, agentName: string): void {
  const pair = `${switched.from} ${used}`;
  if (pair === said && Date.now() - saidAt < REPEAT_MS) return;
  said = pair;
  saidAt = Date.now();
  track('gemini:switch');
  const who = agentName || 'your agent';
  office.note(`${gemName(switched.from)} ${gemWhy(switched.why)}, so ${who} used ${gemName(used)}.`);
}
