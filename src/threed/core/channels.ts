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
  /** Meshy makes the model from the attached picture; the AI designer isn't asked. */
  meshy?: boolean;
  provider: string;
  model: string;
  task: string;
  /** The project file of an earlier model to revise. */
  from?: string;
  /** The project file that an earlier try at this task has left: the AI goes on from there. */
  built?: string;
  /** Save every piece as a file of its own too. */
  pieces?: boolean;
  attachments?: Attachment[];
  ctx: { agentName: string; role: string; instructions: string; biz: string; about: string };
  rates: Rates;
  /** Dollars that may still be spent. */
  budget?: number;
  /** Another model may stand in, and then its own price counts. */
  altRates?: Record<string, Rates>;
}

/** `needKey` says whose key is missing. */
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
  /** False: the money or the steps ended before the designer was done. */
  finished?: boolean;
  stopped?: boolean;
}
export interface BuildError {
  type: 'error';
  error?: string;
  usage?: BuildUsage;
  cost: number;
  /** What was built so far, when it could be saved. */
  files?: Pick<ModelFiles, 'dir' | 'blend'> | null;
  stopped?: boolean;
  /** A model that Meshy was paid for waits there: the same picture goes on from it. */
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
      /** An outside service does this step; `progress` is its percent. */
      tripo?: boolean;
      meshy?: boolean;
      progress?: number;
    }
  | { type: 'say'; text: string }
  /** `mayCost`: US dollars that a service may bill beside it, for what it is at work on. */
  | { type: 'usage'; usage: BuildUsage; cost: number; mayCost?: number }
  /** The model so far, for the live view; its lengths are millimetres. `blend`: the project file that keeps it. */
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
  /** All agents together have reached the month's limit: the build ends with what it has. */
  atLimit: call<(jobId: string) => true>('3d:at-limit'),
  onProgress: event<JobEvent>('3d:progress'),
};
