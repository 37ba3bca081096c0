import type { Failure, Result } from '../../base/core/result.js';
import type { ResearchKind } from './failure.js';
import type { FoundModel } from './models.js';

export type Via = 'perplexity' | 'gemini';

/** Live Research as it stands now. */
export interface ResearchStatus {
  ok: true;
  on: boolean;
  /** The owner allows the Gemini key when no research key is saved. */
  useGemini: boolean;
  perTask: number;
  perDay: number;
  usedToday: number;
  /** Which keys are saved; never a key itself. */
  key: boolean;
  gemini: boolean;
  /** What a lookup would run on now; null: nothing can run. */
  via: Via | null;
  /** The one-time hint to turn Live Research on was given. */
  hinted: boolean;
}

export type ResearchChange = Partial<
  Pick<ResearchStatus, 'on' | 'useGemini' | 'perTask' | 'perDay' | 'hinted'>
>;

/** One web source. Its link was checked: it may be shown, and opened through `open`. */
export type ResearchSource = {
  url: string;
  /** The site's name, as its host without "www.". */
  domain: string;
  title: string;
};

export interface LookupFailure extends Failure {
  reason: ResearchKind;
  /** Spent all the same, in US dollars. */
  cost: number;
  /** When stopped: how many lookups had answered. */
  lookups?: number;
}

export type LookupResult =
  | {
      ok: true;
      via: Via;
      lookups: number;
      cost: number;
      /** What goes to the AI after the task. */
      brief: string;
      /** Numbered in the brief by their place here. */
      sources: ResearchSource[];
      /** For showing, one for each lookup that answered. */
      answers: { question: string; text: string }[];
    }
  | LookupFailure;

export type ModelsResult = { ok: true; via: Via; items: FoundModel[]; cost: number } | LookupFailure;

interface Spending {
  /** US dollars that the page still allows. */
  left: number;
  /** The Gemini model chosen in Settings, or empty. */
  model: string;
}

interface ForTask extends Spending {
  /** Stopping this job stops its lookups. */
  jobId: string;
  /** The kind of business that asks. */
  context: string;
}

export interface ResearchCalls {
  status(): ResearchStatus;
  config(change: ResearchChange): ResearchStatus | LookupFailure;
  lookup(request: ForTask & { questions: string[] }): LookupResult;
  /** What sellers charge and buyers look for; `place` is a marketplace id. */
  market(request: ForTask & { product: string; place: string }): LookupResult;
  models(request: Spending & { query: string }): ModelsResult;
  stop(jobId: string): { ok: boolean };
  /** Opens a web page in the owner's browser. */
  open(link: string): Result<{ domain: string }>;
}
