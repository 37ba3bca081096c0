import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { AiError } from '../../ai/back/api.js';
import { GEM_WHY } from '../../ai/core/gemini.js';
import { modelName } from '../../ai/core/models.js';
import { PROV, type ProviderId } from '../../ai/core/providers.js';
import { TEXT_TASK, type Attachment } from '../../ai/core/request.js';
import { plain } from '../../base/back/plain_errors.js';
import { amount, fields, list, number, text } from '../../base/core/read.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Fields } from '../../base/core/result.js';
import { Refusal, type EngineReply } from '../../engine/back/api.js';
import { shownTitle } from '../../models/back/api.js';
import type { Size } from '../../models/core/model.js';
import { partsCatalogue } from '../../parts/back/api.js';
import { designsFor } from '../../parts/core/search.js';
import type { BuildRequest, Rates } from '../core/channels.js';
import { TRIPO_CREDIT_USD, TRIPO_USD, USUAL_CREDITS } from '../core/tripo_price.js';
import { ModelBuild, type BuildOptions } from './build.js';
import type { Chat, ToolCall, ToolResult } from './chat.js';
import { AnthropicChat } from './claude_chat.js';
import { withoutMarkdown } from './clean_news.js';
import { firstMessage, systemPrompt } from './instructions.js';
import { OpenAIChat } from './openai_chat.js';
import { ratesOf } from './request.js';
import { ServiceError } from './service.js';
import { tools, VIEWS } from './tools.js';
import { download, paidParts, partArrived, tripoMesh } from './tripo.js';

const MAX_TURNS = 34;
const MAX_NUDGES = 2;
const MAX_LOST_REPLIES = 4;
const MAX_ENGINE_DEATHS = 3;
/**
 * How often `finish` is refused because the AI hasn't seen its last pictures yet. Some AIs build, look and finish in
 * every reply.
 */
const MAX_UNSEEN_ENDS = 3;
/**
 * How often `finish` is refused because another call in the same reply has failed. Some AIs repeat such a call again
 * and again.
 */
const MAX_UNHEARD_ENDS = 8;
const MAX_CODE_LENGTH = 60_000;
/** How many Library designs the AI is told about along with the task. */
const DESIGNS = 6;
/** The render quality of a look. It is enough to judge a shape, and the owner has to wait for every look. */
const LOOK_SAMPLES = 8;
const KEEP_GOING =
  'Keep going with the tools: build with run_blender_code, check with look, and call finish when the model is complete.';
const AGAIN = "Your last tool call couldn't be read. Send it again as a smaller, simpler step.";
const BACK =
  'The model is back as it was after the last step that worked; names from earlier steps are gone. Do this in another, simpler way.';
const AS_IT_STANDS =
  "Here is the model as it stands. If it's right, call finish again. If anything looks off, fix it first.";
const LAST_TURNS = 'You have 3 turns left. Finish the most important parts, look once, then call finish.';

interface JobOptions extends BuildOptions {
  provider: ProviderId;
  key: string;
  model: string;
  tripoKey: string | null;
  attachments: Attachment[];
  ctx: Partial<BuildRequest['ctx']>;
  /** The project file of an earlier model to revise. */
  from: string | null;
  /** The project file that an earlier try at the same task left when it failed. */
  built: string | null;
  /** The largest size that the owner's printer can print, in millimeters. */
  plate: Size;
  rates: Rates;
  /** Prices of the AI models that may replace `model`. */
  altRates: Fields;
}

interface Outcome extends Omit<ToolResult, 'id'> {
  /**
   * A summary of the 3D model after this call. The AI gets all results of a reply at once and pays for every word, so
   * only the last summary is sent.
   */
  scene?: object;
}
const failed = (words: string): Outcome => ({ text: words, error: true });

/** The AI 3D designer: a chat model writes one build step at a time, looks at its work and says when it's done. */
export class Job extends ModelBuild {
  private looks = 0;
  /** The scene has changed since the AI last looked at it. */
  private dirty = true;
  /**
   * The current reply has asked for a picture of something new. The AI only sees it when it gets the results of this
   * reply.
   */
  private unseen = false;
  private unseenEnds = 0;
  /**
   * A call in the current reply has failed. The AI doesn't know that yet, so its summary may mention a change that
   * was never made.
   */
  private unheard = false;
  private unheardEnds = 0;
  private finishNudged = false;
  /** What the engine reported after the last step about how the model will print. */
  private printing: unknown;
  private engineDeaths = 0;
  private rates: Rates;

  constructor(private readonly job: JobOptions) {
    super(job);
    this.rates = job.rates;
  }

  cost(): number {
    const { rates, usage } = this;
    const { inTok, outTok, credits } = usage;
    return (inTok * rates.in + outTok * rates.out) / 1e6 + credits * TRIPO_CREDIT_USD;
  }

  protected override wobbly(): string[] {
    const pieces = list(fields(this.printing).prints_as).map(fields);
    return pieces.flatMap(({ weak_hold: weak, parts }) => (weak ? text(list(parts)[0]) : []));
  }

  protected override reads(): string[] {
    return [this.job.from, this.job.built].filter((file) => file !== null);
  }

  protected async make(): Promise<void> {
    const { ctx, tripoKey, attachments, plate } = this.job;
    const blender = await this.startEngine();
    const task = (await this.begin()) + this.waitingParts();
    await this.trySaving();
    const first = await firstMessage(task, attachments);
    const chat = this.chat(systemPrompt({ ...ctx, blender, tripo: tripoKey !== null, plate }));
    chat.start(first.text, first.pictures);
    this.status('Planning');
    await this.talk(chat);
  }

  /** Loads the scene that the AI begins with. Returns the task, with a description of that scene. */
  private async begin(): Promise<string> {
    const { from, built, task } = this.job;
    // The AI has to know what the model was like before, to see what is done already. Otherwise, it would apply "20%
    // larger" twice.
    const before = built && from && (await this.send({ cmd: 'open', path: from })).scene;
    const unfinished = built && (await this.send({ cmd: 'open', path: built }));
    if (unfinished && unfinished.ok) {
      await this.pushModel();
      const was = before ? `\n\nBefore this task the model was:\n${JSON.stringify(before)}` : '';
      return `You were interrupted in the middle of this task. What you had built is loaded; build on from there and don't begin anew. Current scene:\n${JSON.stringify(unfinished.scene)}${was}\n\nThe task:\n${task}`;
    }
    if (!from) {
      await this.send({ cmd: 'reset' });
      return task + (await this.nearestDesigns());
    }
    const opened = await this.send({ cmd: 'open', path: from });
    if (!opened.ok) {
      const why = opened.fault ? 'Try again.' : 'It may be damaged.';
      throw new PlainError(`“${shownTitle(dirname(from))}” couldn't be opened. ${why}`, {
        cause: opened.error,
      });
    }
    await this.pushModel();
    return `You are revising a model you built earlier. It is already loaded. Current scene:\n${JSON.stringify(opened.scene)}\n\nChanges requested:\n${task}`;
  }

  private waitingParts(): string {
    const prompts = this.job.tripoKey ? paidParts(this.job.task) : [];
    return prompts
      .map(
        (prompt) =>
          `\n\n(The detail generator holds a part for this task that is paid for and never arrived. If the model still needs it, get it at no cost: call generate_detailed_mesh with exactly this prompt: ${JSON.stringify(prompt)})`,
      )
      .join('');
  }

  /**
   * Returns the Library designs that are closest to the task. Otherwise, the AI would spend a paid reply on searching
   * for them.
   */
  private async nearestDesigns(): Promise<string> {
    const ids = designsFor(partsCatalogue(), [this.job.task], DESIGNS).map(({ id }) => id);
    const found = ids.length ? list((await this.send({ cmd: 'designs', ids })).designs) : [];
    return found.length
      ? `\n\n(The Library's nearest designs, for design(). Build something new if none fits.\n${found.join('\n')})`
      : '';
  }

  private chat(system: string): Chat {
    const { provider, key, model, tripoKey } = this.job;
    const options = {
      provider,
      key,
      model,
      system,
      tools: tools(tripoKey !== null),
      onModel: (used: string) => {
        // This happens before the first reply, so nothing has been counted at the old price.
        this.rates = ratesOf(this.job.altRates[used]) ?? this.rates;
        this.status(`${modelName(model)} ${GEM_WHY.gone}, so this build uses ${modelName(used)}`);
      },
    };
    if (PROV[provider].speaks === 'messages') return new AnthropicChat(options);
    const onWait = (seconds: number) => this.status(waitText(seconds));
    return new OpenAIChat({ ...options, onWait });
  }

  private async talk(chat: Chat): Promise<void> {
    const { rates } = this;
    this.emitUsage((TEXT_TASK.inTok * rates.in + TEXT_TASK.outTok * rates.out) / 1e6);
    let nudges = 0;
    let lost = 0;
    for (let turn = 0; turn < MAX_TURNS && !this.finished; turn++) {
      if (this.mustEnd()) return;
      const before = this.cost();
      const reply = await chat.turn(this.usage, this.signal).catch((error: unknown) => {
        if (error instanceof AiError) {
          this.usage.inTok += error.used?.inTok ?? 0;
          this.usage.outTok += error.used?.outTok ?? 0;
        }
        if (this.stopped) return null;
        throw error;
      });
      if (!reply) return;
      // The next turn will probably cost as much as this one.
      this.emitUsage(this.cost() - before);
      const said = withoutMarkdown(reply.text);
      if (said) this.emit({ type: 'say', text: said.slice(0, 1500) });
      if (this.mustEnd()) return;
      if (reply.lost && ++lost <= MAX_LOST_REPLIES) {
        chat.say(AGAIN);
        continue;
      }
      if (!reply.calls.length) {
        if (++nudges > MAX_NUDGES) return;
        chat.say(KEEP_GOING);
        continue;
      }
      this.unseen = this.unheard = false;
      const outcomes: (Outcome & { id: string })[] = [];
      // Answer `finish` after all other calls, because one of them may fail.
      const isEnd = ({ name }: ToolCall) => Number(name === 'finish');
      const calls = reply.calls.toSorted((a, b) => isEnd(a) - isEnd(b));
      for (const call of calls)
        outcomes[reply.calls.indexOf(call)] = { id: call.id, ...(await this.answer(call, reply.cut)) };
      const last = outcomes.findLast(({ scene }) => scene);
      // Only a reply without failed calls is progress. Some AIs have a failed call and a `finish` in every reply, and
      // the build has to end for them, too.
      if (last && !this.unheard) this.unheardEnds = 0;
      const results = outcomes.map(({ scene, ...result }) =>
        result.id === last?.id ? { ...result, text: `${result.text}\n${JSON.stringify(scene)}` } : result,
      );
      const ending = !this.finished && turn === MAX_TURNS - 4;
      // Remove old pictures first. The new ones have to stay, because the AI has asked and paid for each of them.
      chat.prune();
      chat.results(results, ending ? LAST_TURNS : undefined);
    }
  }

  private mustEnd(): boolean {
    if (this.stopped) return true;
    this.budgetHit = this.overBudget();
    return this.budgetHit;
  }

  private async answer(call: ToolCall, cut: boolean): Promise<Outcome> {
    if (cut) return failed('Your message was cut off because it was too long. Send smaller steps.');
    if (this.stopped) return failed('Stopped by the user.');
    this.status(STATUS[call.name] ?? 'Building');
    let outcome: Outcome;
    try {
      outcome = await this.tool(call);
    } catch (error) {
      if (!this.engineEnded || ++this.engineDeaths > MAX_ENGINE_DEATHS) throw error;
      outcome = failed(plain(error));
    }
    // A failed look doesn't count. It changes nothing, and it may fail every time.
    if (outcome.error && call.name !== 'look') this.unheard = true;
    if (this.stopped || !this.engineEnded) return outcome;
    await this.reviveEngine();
    return { ...outcome, text: `${outcome.text} ${BACK}` };
  }

  private async tool({ name, input }: ToolCall): Promise<Outcome> {
    if (!input) return failed("Your tool call arguments weren't valid JSON. Try again with a smaller step.");
    switch (name) {
      case 'run_blender_code':
        return this.step(input);
      case 'look':
        return this.look(input.view);
      case 'generate_detailed_mesh':
        return this.sculpt(input);
      case 'finish':
        return this.finish(input);
      default:
        return failed(`Unknown tool ${name}.`);
    }
  }

  private async step({ step, code }: Fields): Promise<Outcome> {
    const n = ++this.stepNo;
    const label = (text(step) || `Step ${n}`).slice(0, 120);
    if (typeof code !== 'string' || !code) return failed('No code was given.');
    if (code.length > MAX_CODE_LENGTH) return failed('That step is too long. Split it into smaller steps.');
    this.emit({ type: 'step', n, label, state: 'running' });
    const { ok, error, printed, scene, printing } = await this.build(code).catch((why: unknown) => {
      this.emit({ type: 'step', n, label, state: 'error', error: plain(why) });
      throw why;
    });
    this.emit({
      type: 'step',
      n,
      label,
      ...(ok ? { state: 'ok' } : { state: 'error', error: lastLine(error) }),
    });
    const answer = { ok, ...(error && { error }), ...(printed ? { printed } : {}) };
    return { text: JSON.stringify(answer), scene: { scene, printing }, ...(!ok && { error: true }) };
  }

  private async build(code: string): Promise<EngineReply> {
    const reply = await this.sendWithRetry(() => ({ cmd: 'exec', code }));
    if (reply.ok) {
      this.dirty = true;
      this.printing = reply.printing;
      await this.pushModel();
    }
    return reply;
  }

  private async look(wanted: unknown): Promise<Outcome> {
    const view = VIEWS.find((one) => one === wanted) ?? 'iso';
    const name = `look_${++this.looks}.png`;
    const { ok, error, edges } = await this.sendWithRetry(() => ({
      cmd: 'preview',
      path: this.f(name),
      view,
      size: 768,
      samples: LOOK_SAMPLES,
    }));
    if (!ok) return failed(error || 'Nothing to look at yet.');
    const image = await readFile(this.f(name), 'base64');
    this.emit({ type: 'preview', png: image, view });
    this.unseen ||= this.dirty;
    this.dirty = false;
    const [across, up] = Object.entries(fields(edges)).map(
      ([axis, ends]) => `${axis} ${list(ends).join(' to ')}`,
    );
    const scale = up
      ? ` Left to right it shows ${across}, bottom to top ${up} mm, halfway into the model.`
      : '';
    return { text: `The ${view} view of the model right now.${scale}`, image };
  }

  private async finish({ summary }: Fields): Promise<Outcome> {
    if (this.dirty && !this.finishNudged) {
      this.finishNudged = true;
      const seen = await this.look('iso');
      if (!seen.error) return { ...seen, text: AS_IT_STANDS };
    }
    const isTooEarly = this.unheard
      ? ++this.unheardEnds <= MAX_UNHEARD_ENDS
      : this.unseen && ++this.unseenEnds <= MAX_UNSEEN_ENDS;
    if (isTooEarly) return { text: AS_IT_STANDS };
    this.summary = this.unheard ? '' : withoutMarkdown(text(summary));
    this.finished = true;
    return { text: 'Saved.' };
  }

  /**
   * Lets Tripo sculpt a part. It costs money as soon as Tripo has accepted the order, even if the part never arrives.
   */
  private async sculpt(input: Fields): Promise<Outcome> {
    const { tripoKey } = this.job;
    if (!tripoKey) return failed('No detail generator is connected. Build it from primitives instead.');
    const { task } = this.job;
    const prompt = text(input.prompt);
    const isPaid = () => paidParts(task).includes(prompt);
    const isNew = !isPaid();
    if (isNew && this.overBudget(TRIPO_USD))
      return failed(
        "There isn't enough budget left for the detail generator. Build it from primitives instead.",
      );
    const n = ++this.stepNo;
    const label = `Sculpting ${(text(input.name) || 'detail mesh').slice(0, 60)}`;
    const emitStep = (state: 'running' | 'ok' | 'error', more: { progress?: number; error?: string } = {}) =>
      this.emit({ type: 'step', n, label, state, tripo: true, ...more });
    emitStep('running');
    if (isNew) this.emitUsage(USUAL_CREDITS * TRIPO_CREDIT_USD);
    try {
      const order = { task, prompt, detail: input.detail };
      const mesh = await tripoMesh(
        tripoKey,
        order,
        (progress) => emitStep('running', { progress }),
        this.signal,
      );
      this.charge(mesh.credits);
      const path = this.f(`sculpt_${n}.glb`);
      await download(mesh.url, path, this.signal);
      const place = list(input.location).map(number);
      const placed = await this.send({
        cmd: 'import',
        path,
        name: (text(input.name) || 'Sculpt').slice(0, 60),
        size_mm: amount(number(input.size_mm)) || 100,
        location: place.length === 3 && place.every(Number.isFinite) ? place : [0, 0, 0],
      });
      if (!placed.ok) throw new Refusal(placed);
      this.dirty = true;
      await this.pushModel();
      partArrived(task, prompt);
      emitStep('ok');
      return { text: JSON.stringify({ ok: true, scene: placed.scene }) };
    } catch (error) {
      if (error instanceof ServiceError && error.credits) this.charge(error.credits);
      const why = error instanceof Error ? error.message : String(error);
      emitStep('error', { error: lastLine(plain(error)) });
      const next = isPaid()
        ? 'The part is paid for and waits there: call generate_detailed_mesh with exactly the same prompt again. It costs nothing more.'
        : 'Continue by building it from primitives.';
      return failed(`The detail generator failed: ${why} ${next}`);
    }
  }

  private charge(credits: number): void {
    this.usage.credits += credits;
    this.emitUsage();
  }
}

const STATUS: Record<string, string> = {
  look: 'Checking the model',
  finish: 'Wrapping up',
  generate_detailed_mesh: 'Sculpting detail',
};

export const waitText = (seconds: number) =>
  `Waiting for Google's limit (about ${Math.max(1, Math.round(seconds))} s)`;

function lastLine(words = ''): string {
  return words.trim().split('\n').at(-1)!.trim();
}
