import type { BACKGROUNDS } from './backdrops.js';
import type { PRESETS } from './choices.js';

/** The messages between the back end and the hidden page that runs the photo AI. */

/** The input that a model expects, and how to read its output. Each model uses only some of these. */
export interface ModelIo {
  size?: [width: number, height: number];
  mean?: [number, number, number];
  std?: [number, number, number];
  post?: 'sigmoid' | 'minmax';
  scale?: number;
  tile?: number;
  pad?: number;
}

export interface ModelInfo {
  id: string;
  url: string;
  io: ModelIo;
  label: string;
}

export interface RuntimeInfo {
  pack: string;
  /** The URL of the runtime's folder, and the module to import from it. */
  base: string;
  entry: string;
  gpu: boolean;
  /** Processor threads; 0 lets the page choose. */
  threads: number;
}

export interface CutoutOptions {
  background: (typeof BACKGROUNDS)[number];
  color: string;
  shadow: boolean;
  preset: keyof typeof PRESETS;
  /** Free space around the product, in percent of the shorter side. */
  margin: number;
}

export interface EnlargeOptions {
  scale: 2 | 4;
  /** The largest result that this computer can make, in megapixels. */
  maxMP: number;
}

interface Work<Op, Options> {
  op: Op;
  /** The content of a picture file. */
  input: Uint8Array;
  model: ModelInfo;
  rt: RuntimeInfo;
  opts: Options;
}
export type CutoutJob = Work<'cutout', CutoutOptions>;
export type EnlargeJob = Work<'enlarge', EnlargeOptions>;
export type AiWork = { op: 'probe' } | CutoutJob | EnlargeJob;
export type AiJob = AiWork & { id: number };

export interface MadeFile {
  name: string;
  data: Uint8Array;
}

/** What the page found out about the computer. */
export interface Probed {
  webgpu: boolean;
  /** Whether the page is cross-origin isolated, without which it can't use threads. */
  coi: boolean;
  cores: number;
  adapter: string;
}

interface AiStats {
  /** How long the model ran, in milliseconds, and whether on the graphics card (`webgpu`) or the processor. */
  ms: number;
  ep: 'webgpu' | 'wasm';
  model: string;
  in: [width: number, height: number];
  out: [width: number, height: number];
  threads: number;
  total?: number;
  product?: [width: number, height: number];
  bytes?: number;
  tiles?: number;
}

export interface Made {
  files: MadeFile[];
  stats: AiStats;
}

export type AiDone =
  | ({ id: number; ok: true } & (Probed | Made))
  /**
   * `plain`: `error` can be shown to the owner. `blameless`: nothing broke, but the photo can't be used. `empty`: the
   * model found no product in the photo.
   */
  | { id: number; ok: false; plain: boolean; blameless?: boolean; empty?: boolean; error: string };

export const AI_JOB = 'ai:job';
export const AI_PROGRESS = 'ai:progress';
export const AI_DONE = 'ai:done';
export const AI_READY = 'ai:ready';

/** Everything that the hidden page can call in the application. */
export interface PlmAi {
  onJob(callback: (job: AiJob) => void): void;
  done(message: AiDone): void;
  progress(id: number, text: string): void;
  ready(): void;
}
