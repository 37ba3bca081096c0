import type { Size } from '../../../models/core/model.js';
import type { BuildDone } from '../../../threed/core/channels.js';

export interface Job {
  jobId: string;
  agentId: string;
  name: string;
  role: string;
  pic: string;
  task: string;
  show: boolean;
}

export interface BuildStep {
  n: number;
  label: string;
  state: 'running' | 'ok' | 'error';
  progress?: number;
}

/** A 3D build as it comes in. The Workshop needn't be open for it. */
export interface Build extends Job {
  status: string;
  steps: BuildStep[];
  said: string;
  cost: number;
  faces: number;
  size: Size | null;
  glb: Uint8Array | null;
  /** The agent's latest look at its own work: a PNG in base64. */
  check: string;
  /** What that picture is when it's no look: the owner's own, or Meshy's. */
  checkLabel?: string;
  stopping: boolean;
  end: { ok: boolean; words: string; done?: BuildDone } | null;
}
