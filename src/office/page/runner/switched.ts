import { modelName, MODELS } from '../../../ai/core/models.js';
import { keep, kept } from '../../../base/page/kept.js';
import { gemWhy } from '../../core/gemini.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';

const REPEAT_MS = 30 * 60_000;

let said = '';
let saidAt = 0;

/** The last model that was told to have ended, and what does its work. */
const GONE = 'pelmora.goneModel';

/** Says that another model did the work: at most every half hour, and once when the old one is gone for good. */
export function saySwitched(switched: { from: string; why: string }, used: string, agentName: string): void {
  const pair = `${switched.from} ${used}`;
  if (switched.why === 'gone') {
    if (kept(GONE) === pair) return;
    keep(GONE, pair);
  }
  if (pair === said && Date.now() - saidAt < REPEAT_MS) return;
  said = pair;
  saidAt = Date.now();
  if (MODELS.gemini.includes(used)) track('gemini:switch');
  const who = agentName || 'your agent';
  office.note(`${modelName(switched.from)} ${gemWhy(switched.why)}, so ${who} used ${modelName(used)}.`);
}
