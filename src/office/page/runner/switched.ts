import { modelName, MODELS } from '../../../ai/core/models.js';
import { keep, kept } from '../../../base/page/kept.js';
import { gemWhy } from '../../core/gemini.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';

const REPEAT_MS = 30 * 60_000;

let lastPair = '';
let lastSaidAt = 0;

/** Browser storage key for the last retired model that the owner was told about, with its replacement. */
const RETIRED_KEY = 'pelmora.goneModel';

/**
 * Tells the owner that a different model did the work: at most every half hour, and only once for a model that
 * is retired.
 */
export function saySwitched(switched: { from: string; why: string }, used: string, agentName: string): void {
  const pair = `${switched.from} ${used}`;
  if (switched.why === 'gone') {
    if (kept(RETIRED_KEY) === pair) return;
    keep(RETIRED_KEY, pair);
  }
  if (pair === lastPair && Date.now() - lastSaidAt < REPEAT_MS) return;
  lastPair = pair;
  lastSaidAt = Date.now();
  if (MODELS.gemini.includes(used)) track('gemini:switch');
  const who = agentName || 'your agent';
  office.note(`${modelName(switched.from)} ${gemWhy(switched.why)}, so ${who} used ${modelName(used)}.`);
}
