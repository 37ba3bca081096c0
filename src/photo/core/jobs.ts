import type { BACKGROUNDS } from './backdrops.js';
import type { PRESETS } from './choices.js';

/** What the back end and the hidden photo-AI page say to each other. */

/** How a model wants its picture and what it answers; every model uses its own part of it. */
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
  /** The folder of its files, and the module to load from it. */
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
  /** The most megapixels that this PC can take. */
  maxMP: number;
}

interface Work<Op, Options> {
  op: Op;
  /** A picture file. */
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
  /** Whether it may use threads. */
  coi: boolean;
  cores: number;
  adapter: string;
}

interface AiStats {
  /** The model's run time in milliseconds, and where it ran. */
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
   * `plain`: the sentence is for the owner. `blameless`: nothing broke, the page found the photo of no use. `empty`: the
   * model has looked, and there is no product in it.
   */
  | { id: number; ok: false; plain: boolean; blameless?: boolean; empty?: boolean; error: string };

export const AI_JOB = 'ai:job';
export const AI_PROGRESS = 'ai:progress';
export const AI_DONE = 'ai:done';
export const AI_READY = 'ai:ready';

/** All that the hidden page can reach of the application. */
export interface PlmAi {
  onJob(callback: (job: AiJob) => void): void;
  done(message: AiDone): void;
  progress(id: number, text: string): void;
  ready(): void;
}
