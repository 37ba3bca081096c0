import type { Failure, Result } from '../../base/core/result.js';
import type { ResearchKind } from './failure.js';
import type { FoundModel } from './models.js';

export type Via = 'perplexity' | 'gemini';

/** The settings and the state of Live Research. */
export interface ResearchStatus {
  ok: true;
  on: boolean;
  /** The owner allows lookups with the Gemini key if no research key is saved. */
  useGemini: boolean;
  perTask: number;
  perDay: number;
  usedToday: number;
  /** Whether a research key is saved. */
  key: boolean;
  /** Whether a Gemini key is saved. */
  gemini: boolean;
  /** The service that a lookup would use now, or null if no lookup is possible. */
  via: Via | null;
  /** Whether the owner has seen the one-time hint to turn on Live Research. */
  hinted: boolean;
}

export type ResearchChange = Partial<
  Pick<ResearchStatus, 'on' | 'useGemini' | 'perTask' | 'perDay' | 'hinted'>
>;

/** One web source. Its link has been checked, so it can be shown, and opened with `open`. */
export type ResearchSource = {
  url: string;
  /** The site's name, as its host without "www.". */
  domain: string;
  title: string;
};

export interface LookupFailure extends Failure {
  reason: ResearchKind;
  /** US dollars that were spent although the lookup failed. */
  cost: number;
  /** If the owner stopped the task: how many lookups had been answered by then. */
  lookups?: number;
}

export type LookupResult =
  | {
      ok: true;
      via: Via;
      lookups: number;
      cost: number;
      /** The notes that are sent to the AI after the task. */
      brief: string;
      /** The brief cites the first source as [1]. */
      sources: ResearchSource[];
      /** Shown to the owner. One entry for each lookup that was answered. */
      answers: { question: string; text: string }[];
    }
  | LookupFailure;

export type ModelsResult = { ok: true; via: Via; items: FoundModel[]; cost: number } | LookupFailure;

interface Spending {
  /** US dollars that are left of the budget, as far as the page knows. */
  left: number;
  /** The Gemini model chosen in Settings, or empty. */
  model: string;
}

interface ForTask extends Spending {
  /** Stopping this job stops its lookups. */
  jobId: string;
  /** Describes the business, such as "web shop: belts (in Leeds)". */
  context: string;
}

export interface ResearchCalls {
  status(): ResearchStatus;
  config(change: ResearchChange): ResearchStatus | LookupFailure;
  lookup(request: ForTask & { questions: string[] }): LookupResult;
  /** Looks up what sellers charge and what buyers look for. `place` is a marketplace id. */
  market(request: ForTask & { product: string; place: string }): LookupResult;
  models(request: Spending & { query: string }): ModelsResult;
  stop(jobId: string): { ok: boolean };
  /** Opens a web page in the owner's browser. */
  open(link: string): Result<{ domain: string }>;
}
