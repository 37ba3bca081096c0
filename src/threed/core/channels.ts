import { sysText } from '../../base/core/system_words.js';
import type { Attachment } from '../../ai/core/request.js';
import { call, event } from '../../base/core/channels.js';
import type { Failure } from '../../base/core/result.js';
import type { ModelFiles, ModelResult, Size } from '../../models/core/model.js';

/** US dollars per million tokens. */
export interface Rates {
  in: number;
  out: number;
}

export interface BuildRequest {
  jobId: string;
  /** Let Meshy make the model from the attached picture, without the AI designer. */
  meshy?: boolean;
  provider: string;
  model: string;
  task: string;
  /** The project file of an earlier model to revise. */
  from?: string;
  /** The project file that an earlier, failed try at this task has left. The AI continues from there. */
  built?: string;
  /** Also save every piece as a file of its own. */
  pieces?: boolean;
  attachments?: Attachment[];
  ctx: { agentName: string; role: string; instructions: string; biz: string; about: string };
  rates: Rates;
  /** How many dollars may still be spent. Left out means no limit. */
  budget?: number;
  /** Prices of the AI models that may replace `model`. */
  altRates?: Record<string, Rates>;
}

/** `needKey` is the service whose key is missing. */
export type BuildAnswer = { ok: true; jobId: string; dir: string } | BuildRefused;
export type BuildRefused = Omit<Failure, 'needKey'> & { needKey?: string | boolean };

export const FIGURE_KEPT =
  'The figure from Meshy is paid for and kept: make it again with the same picture, and it goes on from there at no further cost.';
export const BUILT_KEPT = sysText`What was built so far is saved in Documents\\Pelmora\\Models.`;

export interface BuildUsage {
  inTok: number;
  outTok: number;
  credits?: number;
}

export interface BuildDone extends Partial<ModelResult> {
  type: 'done';
  summary: string;
  steps?: number;
  usage?: BuildUsage;
  cost: number;
  /** False if the budget or the number of steps ran out before the designer was done. */
  finished?: boolean;
  stopped?: boolean;
}
export interface BuildError {
  type: 'error';
  error?: string;
  usage?: BuildUsage;
  cost: number;
  /** What was built so far, if it could be saved. */
  files?: Pick<ModelFiles, 'dir' | 'blend'> | null;
  stopped?: boolean;
  /** Meshy was paid and still has the model. The next try with the same picture continues from there. */
  kept?: true;
  needKey?: string | boolean;
}
export type BuildNews =
  | { type: 'status'; text: string }
  | {
      type: 'step';
      n: number;
      label: string;
      state: 'running' | 'ok' | 'error';
      error?: string;
      /** An outside service does this step. `progress` is in percent. */
      tripo?: boolean;
      meshy?: boolean;
      progress?: number;
    }
  | { type: 'say'; text: string }
  /** `mayCost` is what the running request may cost on top of `cost`, in US dollars. */
  | { type: 'usage'; usage: BuildUsage; cost: number; mayCost?: number }
  /** The model so far, for the live view, in millimeters. `blend` is its project file. */
  | { type: 'model'; glb: Uint8Array; faces: number; size?: Size | null; blend: string }
  | { type: 'preview'; png: string; view: string; label?: string }
  | BuildDone
  | BuildError;

/** Every accepted build ends with exactly one `done` or `error`. */
export type JobEvent = { jobId: string } & BuildNews;
export type BuildEnd = { jobId: string } & (BuildDone | BuildError);

/** The AI 3D designer, and Image to 3D. */
export const BUILDS = {
  run: call<(request: BuildRequest) => BuildAnswer>('3d:run'),
  stop: call<(jobId: string) => true>('3d:stop'),
  /** Call this when all agents together have reached the month's limit. The build then ends with what it has. */
  atLimit: call<(jobId: string) => true>('3d:at-limit'),
  onProgress: event<JobEvent>('3d:progress'),
};
