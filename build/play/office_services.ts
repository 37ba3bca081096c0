import { NO_TEXT, type AiRequest, type Attachment } from '../../src/ai/core/request.js';
import { list } from '../../src/base/core/read.js';
import type { Fields } from '../../src/base/core/result.js';
import type { UnderWayFile } from '../../src/shell/back/office/under_way.js';
import type { Page } from './office_page.js';

type Request = AiRequest & { attachments: Attachment[] };

/** What a service is at work on. */
interface Asked {
  request: Request;
  kind: 'text' | 'picture' | 'model';
  /** The word of the owner's that it is about. */
  word: string;
  /** US dollars, as the office expects it. */
  cost: number;
  isStopping?: boolean;
  end: (answer: object) => void;
}

/** Whatever is written by the owner or paid for has a word of its own in it, by which it is found again. */
export const wordsIn = (text: string): string[] =>
  text.match(/(?:task|phone|plan|wish|edit|file|answer)\d+x/g) ?? [];

const RESEARCH = { ok: true, on: true, perTask: 2, perDay: 99, usedToday: 0, key: true, via: 'perplexity' };
const LOOKUPS = 0.02;
/** What a build has cost when its first steps are done. */
const FIRST_STEPS = 0.2;

/** The AI services: they answer when the game lets them, and know what they billed and for which wish. */
export class Services {
  asked: Asked[] = [];
  billed = 0;
  stopsAtOnce = true;
  /** Was sent by the owner, and no service has been asked since. */
  readonly wishes = new Set<string>();
  /** The file that goes with a task. */
  readonly fileOf = new Map<string, string>();
  /** Isn't paid for again when its answer has failed. */
  readonly looked = new Set<string>();

  constructor(
    private underWay: UnderWayFile,
    private page: () => Page,
    private owns: (kind: string) => string,
    private wrong: string[],
  ) {}

  readonly calls = {
    'ai.call': (request: Request) => this.ask(request, 'text'),
    'ai.stop': (jobId: string) => this.stop(jobId),
    'img.generate': (request: Request) => this.ask(request, 'picture'),
    'img.stop': (jobId: string) => this.stop(jobId),
    't3d.run': (request: Request) => this.build(request),
    't3d.stop': (jobId: string) => this.stop(jobId),
    'z48:research:status': () => RESEARCH,
    'z48:research:config': () => RESEARCH,
    'z48:research:lookup': ({ questions }: { questions: string[] }) => this.lookUp(questions.join()),
  };

  private ask(request: Request, kind: Asked['kind']): Promise<object> {
    const about = wordsIn(request.task).filter((word) => !/^(file|answer|edit)/.test(word));
    // A message comes after its conversation, and before what a picture or model was made for.
    const word = about.at(kind === 'text' ? -1 : 0)!;
    const file = this.fileOf.get(word);
    const bills = list(this.underWay.read().bills) as Fields[];
    const bill = bills.findLast(({ job }) => job === request.jobId);
    if (!this.wishes.delete(word)) this.wrong.push(`Asked again without the owner's wish: "${word}"`);
    if (!bill) this.wrong.push(`Asked before its price was noted: "${word}"`);
    if (file && !request.attachments.some(({ name }) => name.startsWith(file)))
      this.wrong.push(`Asked without "${file}"`);
    return new Promise((end) => {
      this.asked.push({ request, kind, word, cost: Number(bill?.cost), end });
    });
  }

  private async build(request: Request): Promise<object> {
    const tell = (news: object) =>
      this.page().tell('t3d.onProgress', { jobId: request.jobId, cost: FIRST_STEPS, ...news });
    tell({ type: 'usage', mayCost: 0.3 });
    this.billed += FIRST_STEPS;
    void this.ask(request, 'model').then((end) => {
      const { ok, text, cost, ...more } = end as { ok: boolean; text: string; cost: number };
      const files = ok ? { blend: `${text}.blend`, dir: text } : null;
      tell({ ...more, type: ok ? 'done' : 'error', summary: text, files, cost: FIRST_STEPS + cost });
    });
    return { ok: true };
  }

  private lookUp(question: string): object {
    const [word] = wordsIn(question);
    if (this.looked.has(word!)) this.wrong.push(`Looked up again: "${word}"`);
    this.looked.add(word!);
    this.billed += LOOKUPS;
    return {
      ok: true,
      via: 'perplexity',
      lookups: 2,
      cost: LOOKUPS,
      brief: 'NOTES',
      sources: [],
      answers: [],
    };
  }

  private stop(jobId: string): void {
    const one = this.asked.find(({ request }) => request.jobId === jobId);
    this.looked.clear();
    if (one) one.isStopping = true;
    if (one && this.stopsAtOnce) this.answer(one, 'stopped');
  }

  answer(one: Asked, how: string): void {
    this.asked = this.asked.filter((other) => other !== one);
    const cost = how === 'fails' || how === 'stopped' ? 0 : one.cost;
    this.billed += cost;
    const perToken = this.page().S.settings.rates[one.request.provider]!.in / 1e6;
    const used = one.kind === 'text' ? { inTok: cost / perToken, outTok: 0, searches: 0 } : { cost };
    if (how === 'answers') {
      const text = this.owns('answer');
      one.end({ ok: true, text, images: [{ path: `${text}.png`, mime: 'image/png', data: '' }], ...used });
    } else if (how === 'says nothing' && one.kind !== 'model')
      one.end({ ok: true, text: NO_TEXT, images: [], ...used });
    else one.end({ ok: false, stopped: how === 'stopped', error: 'Overloaded.', ...used });
  }

  /** The office has ended: what is under way is billed, and nobody hears the answer. Returns what was being stopped. */
  leave(): string[] {
    const stopping = this.asked.filter(({ isStopping }) => isStopping).map(({ word }) => word);
    const files = stopping.map((word) => this.fileOf.get(word) ?? '');
    for (const { cost } of this.asked) this.billed += cost;
    this.asked = [];
    this.fileOf.clear();
    return [...stopping, ...files];
  }
}
