import type { AiAnswer } from '../../ai/core/request.js';
import { uid } from '../../base/core/uid.js';
import type { ResearchSource } from '../../office/core/state.js';
import { printHelper, printQuestion, printTask, type PrintProblem } from '../core/print_help.js';
import { PRINT_SYS, RS_SYS } from '../core/wording.js';
import type { Live } from './live.js';
import { lookUp } from './tasks.js';

type Help =
  | { ok: true; text: string; sources: ResearchSource[]; checked: boolean; note?: string }
  | { ok: false; error: string };

const no = (error: string): Help => ({ ok: false, error });

/** Fixes for a printing problem, checked on the web first when that is possible, and kept in the Inbox. */
export async function printHelp(
  live: Live,
  problem: PrintProblem,
  progress: (text: string) => void,
): Promise<Help> {
  const { office } = live;
  const id = printHelper(office.S.team, office.IDS);
  if (!id) return no('No agent can answer right now.');
  const over = office.overBudget(id);
  if (over) return no(over);
  const provider = office.provOf(id);
  if (!office.KS[provider]) return no('Add an AI key in Settings first.');

  const task = printTask(problem);
  const jobId = uid(16);
  const job = { task, files: [], research: true, rsQuestions: [printQuestion(problem)] };
  const notes = (await lookUp(live, id, job, jobId)) ?? {};
  if (notes.stopped) return no('Stopped.');

  progress('Writing the fixes…');
  const answer = await plm.ai
    .call({
      jobId,
      provider,
      model: office.S.settings.model[provider] ?? '',
      system: office.systemPrompt(office.S.team[id]!) + PRINT_SYS + (notes.brief ? RS_SYS : ''),
      task: notes.brief ? `${task}\n\n${notes.brief}` : task,
      attachments: [],
      web: false,
    })
    .catch((error: unknown): AiAnswer => ({ ok: false, error: error instanceof Error ? error.message : '' }));

  // A failed request may have cost money too.
  const { inTok = 0, outTok = 0 } = answer;
  const price = office.cost(inTok, outTok, 0, provider);
  office.countSpend(id, price, inTok, outTok);
  if (!answer.ok) return no(answer.error || "The AI couldn't answer right now.");

  const checked = notes.brief !== undefined;
  const sources = notes.sources ?? [];
  office.arrive({
    uid: uid(),
    id,
    task: `Print help: ${problem.problem.slice(0, 300)}`,
    files: [],
    text: answer.text,
    at: Date.now(),
    inTok,
    outTok,
    cost: price + (notes.cost ?? 0),
    status: 'new',
    sources,
    checked,
    kindNote: 'print',
    ...(notes.note && { rsNote: notes.note }),
  });
  return { ok: true, text: answer.text, sources, checked, note: notes.note };
}
