import { NO_TEXT, type AiRequest, type Attachment } from '../../src/ai/core/request.js';
import { list } from '../../src/base/core/read.js';
import type { Fields } from '../../src/base/core/result.js';
import type { UnderWayFile } from '../../src/shell/back/office/under_way.js';
import type { Page } from './office_page.js';

type Request = AiRequest & { attachments: Attachment[] };

/** A request that a service hasn't answered yet. */
interface PendingRequest {
  request: Request;
  kind: 'text' | 'picture' | 'model';
  /** The marker of the task or wish that the request is for, such as "task12x". */
  marker: string;
  /** The cost that the office expects, in US dollars. */
  cost: number;
  isStopping?: boolean;
  end: (answer: object) => void;
}

/** Returns the markers in a text, such as "task12x". office.ts tells what they are for. */
export const markersIn = (text: string): string[] =>
  text.match(/(?:task|phone|plan|wish|edit|file|answer)\d+x/g) ?? [];

const RESEARCH = { ok: true, on: true, perTask: 2, perDay: 99, usedToday: 0, key: true, via: 'perplexity' };
const LOOKUPS = 0.02;
/** The cost of a 3D model after its first steps, in US dollars. */
const FIRST_STEPS = 0.2;

/**
 * Stand-in AI services. They answer when the game tells them to. They report a fault when a request is sent that the
 * owner didn't ask for, and add up what they have billed.
 */
export class Services {
  pending: PendingRequest[] = [];
  billed = 0;
  stopsAtOnce = true;
  /** Markers of texts that the owner has sent and that no service has received yet, such as "task12x". */
  readonly requested = new Set<string>();
  /** The files that are attached to tasks, by their markers: "task12x" has "file13x". */
  readonly fileOf = new Map<string, string>();
  /** Markers of tasks whose web look-up is paid for. If the answer fails, trying again must not pay for another one. */
  readonly lookedUp = new Set<string>();

  constructor(
    private underWay: UnderWayFile,
    private page: () => Page,
    private newMarker: (kind: string) => string,
    private faults: string[],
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

  private ask(request: Request, kind: PendingRequest['kind']): Promise<object> {
    const markers = markersIn(request.task).filter((marker) => !/^(file|answer|edit)/.test(marker));
    // For a text, the last marker is the newest message, after the earlier conversation. For a picture or model, the
    // first marker is its own task.
    const marker = markers.at(kind === 'text' ? -1 : 0)!;
    const file = this.fileOf.get(marker);
    const bills = list(this.underWay.read().bills) as Fields[];
    const bill = bills.findLast(({ job }) => job === request.jobId);
    if (!this.requested.delete(marker)) this.faults.push(`Asked again without the owner's wish: "${marker}"`);
    if (!bill) this.faults.push(`Asked before its price was noted: "${marker}"`);
    if (file && !request.attachments.some(({ name }) => name.startsWith(file)))
      this.faults.push(`Asked without "${file}"`);
    return new Promise((end) => {
      this.pending.push({ request, kind, marker, cost: Number(bill?.cost), end });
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
    const [marker] = markersIn(question);
    if (this.lookedUp.has(marker!)) this.faults.push(`Looked up again: "${marker}"`);
    this.lookedUp.add(marker!);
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
    const pending = this.pending.find(({ request }) => request.jobId === jobId);
    this.lookedUp.clear();
    if (pending) pending.isStopping = true;
    if (pending && this.stopsAtOnce) this.answer(pending, 'stopped');
  }

  answer(one: PendingRequest, how: string): void {
    this.pending = this.pending.filter((other) => other !== one);
    const cost = how === 'fails' || how === 'stopped' ? 0 : one.cost;
    this.billed += cost;
    const perToken = this.page().S.settings.rates[one.request.provider]!.in / 1e6;
    const used = one.kind === 'text' ? { inTok: cost / perToken, outTok: 0, searches: 0 } : { cost };
    if (how === 'answers') {
      const text = this.newMarker('answer');
      one.end({ ok: true, text, images: [{ path: `${text}.png`, mime: 'image/png', data: '' }], ...used });
    } else if (how === 'says nothing' && one.kind !== 'model')
      one.end({ ok: true, text: NO_TEXT, images: [], ...used });
    else one.end({ ok: false, stopped: how === 'stopped', error: 'Overloaded.', ...used });
  }

  /**
   * Called when the office has closed. Unanswered requests are billed, although nobody receives the answers. Returns
   * the markers of the tasks that were being stopped.
   */
  leave(): string[] {
    const stopping = this.pending.filter(({ isStopping }) => isStopping).map(({ marker }) => marker);
    const files = stopping.map((marker) => this.fileOf.get(marker) ?? '');
    for (const { cost } of this.pending) this.billed += cost;
    this.pending = [];
    this.fileOf.clear();
    return [...stopping, ...files];
  }
}
