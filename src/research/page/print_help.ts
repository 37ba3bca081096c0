import { uid } from '../../base/core/uid.js';
import type { LookupOutcome, ResearchSource } from '../../office/core/job.js';
import { leastCost } from '../../office/core/typical_cost.js';
import { askAgent } from '../../office/page/api.js';
import { LOOKUP_USD } from '../core/price.js';
import { printHelper, printQuestion, printTask, type PrintProblem } from '../core/print_help.js';
import { PRINT_SYS, RS_SYS } from '../core/wording.js';
import type { Live } from './live.js';
import { lookUp } from './tasks.js';

type Help =
  | { ok: true; text: string; sources: ResearchSource[]; checked: boolean; note?: string }
  | { ok: false; error: string };

const failed = (error: string): Help => ({ ok: false, error });

/**
 * Asks an agent how to fix a printing problem. Looks it up on the web first if possible, and saves the answer in the
 * Inbox.
 */
export async function printHelp(
  live: Live,
  problem: PrintProblem,
  progress: (text: string) => void,
): Promise<Help> {
  const { office } = live;
  const id = printHelper(office.S.team, office.IDS);
  if (!id) return failed('No agent can answer right now.');
  const provider = office.provOf(id);
  const lookup = live.available ? LOOKUP_USD : 0;
  const problemWithBudget = office.overBudget(id, lookup + leastCost(office.S.settings, false, provider));
  if (problemWithBudget) return failed(problemWithBudget);
  if (!office.KS[provider]) return failed('Add an AI key in Settings first.');

  const jobId = uid(16);
  const title = problem.problem.slice(0, 300);
  const done = office.atWork({
    id: jobId,
    by: id,
    state: 'Answering',
    task: () => `Print help: ${title}`,
  });
  try {
    return await ask(live, id, jobId, problem, progress);
  } finally {
    done();
  }
}

/** The lookup for a problem whose answer failed. If the owner asks again, it isn't paid for twice. */
let unusedLookup: { task: string; notes: LookupOutcome } | null = null;

async function ask(
  live: Live,
  id: string,
  jobId: string,
  problem: PrintProblem,
  progress: (text: string) => void,
): Promise<Help> {
  const { office } = live;
  const task = printTask(problem);
  const job = { task, files: [], research: true, rsQuestions: [printQuestion(problem)] };
  const notes =
    unusedLookup?.task === task ? unusedLookup.notes : ((await lookUp(live, id, job, jobId)) ?? {});
  if (notes.stopped) return failed('Stopped.');

  progress('Writing the fixes…');
  const answer = await askAgent(office, id, {
    jobId,
    rules: PRINT_SYS + (notes.brief ? RS_SYS : ''),
    task: notes.brief ? `${task}\n\n${notes.brief}` : task,
  });
  const { cost = 0, ...found } = notes;
  unusedLookup = !answer.ok && found.brief ? { task, notes: found } : null;
  if (!answer.ok) return failed(answer.error || 'Stopped.');

  const checked = notes.brief !== undefined;
  const sources = notes.sources ?? [];
  office.arrive({
    uid: uid(),
    id,
    task: `Print help: ${problem.problem.slice(0, 300)}`,
    files: [],
    text: answer.text,
    at: Date.now(),
    inTok: answer.inTok,
    outTok: answer.outTok,
    cost: answer.cost + cost,
    status: 'new',
    sources,
    checked,
    kindNote: 'print',
    ...(notes.note && { rsNote: notes.note }),
  });
  return { ok: true, text: answer.text, sources, checked, note: notes.note };
}
