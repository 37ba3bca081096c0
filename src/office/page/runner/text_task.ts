import { spoken, TEXT_TASK, WEB_TASK, type AiAnswer } from '../../../ai/core/request.js';
import { asksShop } from '../../../bizmgr/core/asks_shop.js';
import type { ManagerCalls } from '../../../bizmgr/core/channels.js';
import { calls } from '../../../base/page/bridge.js';
import { plainly } from '../../../base/page/attempt.js';
import { uid } from '../../../base/core/uid.js';
import { followUpPrompt, withRest } from '../../core/conversation.js';
import { MEMORY_RULE, received, SEND_RULE } from '../../core/for_you.js';
import type { AgentJob, AgentRuntime, JobResult, LookupOutcome, RunningJob } from '../../core/job.js';
import { systemPrompt } from '../../core/prompt.js';
import { PROV } from '../../core/providers.js';
import { priceOf, type Tokens } from '../../core/spend.js';
import { filesCost } from '../../core/typical_cost.js';
import { changed } from '../events.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { provOf } from '../state/keys.js';
import { S } from '../state/office.js';
import { countSpend } from '../state/spend.js';
import { mayBill } from '../state/under_way.js';
import { deliver } from './deliver.js';
import { begin, fail, stopped, walkOver } from './ends.js';
import { whoDoes } from './may_work.js';
import { saySwitched } from './switched.js';

/**
 * Replaces an agent's own instructions when they do a colleague's job. With their own, the chief of staff
 * (agent 13) would turn a letter into a list of priorities.
 */
const STANDS_IN = 'Do what the task asks for, as the teammate would whose work it was.';

/** The Inbox lists only the newest web pages below an answer, so an old "[2]" would link to the wrong page. */
const OTHER_PAGES =
  '\n\nNumbers like [1] in the conversation stand for other pages than those of the notes below: leave them out.';

/** Runs a text job: looks facts up on the web if needed, asks the AI, counts the cost and delivers the answer. */
export async function runText(agent: AgentRuntime, job: AgentJob): Promise<void> {
  const { id } = agent;
  const me = S.team[id]!;
  const provider = provOf(id);
  const model = S.settings.model[provider] ?? '';
  const web = me.web && PROV[provider].web !== null;
  const aiId = uid();
  // The conversation is read now, not when the job was queued: earlier messages may have been answered since.
  const conversation = S.inbox.find((item) => item.uid === job.threadOf);
  const asked = conversation ? followUpPrompt(conversation, job.task, job.files) : (job.prompt ?? job.task);
  // The agent may have been given a different role while this job was in the queue.
  const isOwnWork = !job.standsIn && whoDoes(id, job) === id;
  const running = begin(agent, job, { aiId });
  const mayCost = (usual: Tokens) =>
    mayBill(id, priceOf(S.settings, usual, provider) + filesCost(S.settings, job.files, provider), aiId);
  let releaseBudget = mayCost(web ? WEB_TASK : TEXT_TASK);

  let notes: LookupOutcome = {};
  let answer: AiAnswer;
  try {
    const facts = await shopNumbers(job, `${conversation?.task ?? ''}\n${job.task}`);
    notes = job.notes ?? (running.stopAsked ? {} : await lookUp(id, running, aiId));
    // Notes from the web look-up replace the provider's own paid web search.
    const searches = web && !notes.brief;
    if (web && !searches) {
      releaseBudget();
      releaseBudget = mayCost(TEXT_TASK);
    }
    // Stop may have been clicked just as the look-up ended, when there was no request to cancel.
    answer =
      notes.stopped || running.stopAsked
        ? { ok: false, stopped: true }
        : spoken(
            await plm.ai.call({
              jobId: aiId,
              provider,
              model,
              system:
                systemPrompt(isOwnWork ? me : { ...me, instr: STANDS_IN }, S.settings.biz, new Date()) +
                (job.report ? '' : `\n${SEND_RULE}\n${MEMORY_RULE}`) +
                (notes.brief ? neighbours.research!.RS_SYS : ''),
              task: asked + facts + (notes.brief && conversation ? OTHER_PAGES : '') + addition(job, notes),
              attachments: job.files.map(({ name, mime, data }) => ({ name, mime, data })),
              web: searches,
            }),
          );
  } catch (error) {
    answer = { ok: false, error: plainly(error, 'Something went wrong talking to the AI. Try again.') };
  }

  // Count the cost even if the request failed or was stopped.
  const used = { inTok: answer.inTok ?? 0, outTok: answer.outTok ?? 0, searches: answer.searches ?? 0 };
  const usedModel = answer.model || model;
  const price = priceOf(S.settings, used, provider, usedModel);
  countSpend(id, price, used.inTok, used.outTok);
  releaseBudget();

  if (!answer.ok) {
    if (answer.stopped) return stopped(agent);
    if (answer.why) track(`fail:${answer.why}`);
    const again = { ...job, notes: running.notes };
    const cost = price + (notes.cost ?? 0);
    return fail(agent, again, answer.error ?? 'The AI gave no answer. Try again.', cost);
  }

  const result: JobResult = {
    text: received(
      conversation ? withRest(conversation.text, answer.text) : answer.text,
      conversation?.task ?? job.task,
      notes.brief !== undefined || used.searches > 0,
    ),
    ...used,
    cost: price + (notes.cost ?? 0),
    // If the answer has sources, the AI has searched the web itself. Leave out the note that nothing was looked up.
    ...(notes.note && !answer.sources && { rsNote: notes.note }),
    ...((notes.brief || answer.sources) && {
      sources: notes.sources ?? answer.sources ?? [],
      checked: true,
    }),
    ...(notes.hint && { rsHint: true }),
  };
  if (notes.hint) void neighbours.research?.hinted();
  if (answer.switched) saySwitched(answer.switched, usedModel, me.name);
  deliver(id, job, result);
  walkOver(id);
}

/**
 * Looks the task up on the web if Live Research wants to. It counts its own costs, so the caller must not count
 * them again.
 */
async function lookUp(id: string, running: RunningJob, aiId: string): Promise<LookupOutcome> {
  const research = neighbours.research;
  if (!research?.wants(id, running)) return {};
  if (!research.available()) return research.offHint() ?? {};
  running.looking = true;
  changed('active');
  try {
    const found = (await research.lookup(id, running, aiId)) ?? {};
    // Kept with the job: if it fails or the page closes, trying again doesn't pay for the look-up twice.
    if (found.brief) running.notes = { ...found, cost: undefined };
    return found;
  } finally {
    running.looking = false;
    changed('active');
  }
}

/** Returns the shop's numbers if the task is about the shop. In any other task they would only cost tokens. */
async function shopNumbers(job: AgentJob, question: string): Promise<string> {
  if (!job.shop && !job.report && !asksShop(question)) return '';
  const answer = await calls<ManagerCalls>('bizmgr')
    .facts(question)
    .catch(() => null);
  return answer?.ok && answer.facts ? `\n\n${answer.facts}` : '';
}

function addition(job: AgentJob, { brief }: LookupOutcome): string {
  if (brief) return `\n\n${brief}`;
  return job.report ? (neighbours.research?.NO_SOURCES ?? '') : '';
}
