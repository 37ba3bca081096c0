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

/** An agent's 3D build and its progress so far. It is kept up to date even while the Workshop is closed. */
export interface Build extends Job {
  status: string;
  steps: BuildStep[];
  said: string;
  cost: number;
  faces: number;
  glb: Uint8Array | null;
  /** The last picture that the agent has checked its work by: a PNG in base64. */
  check: string;
  /** The caption of `check`, if the picture isn't the agent's check but the owner's picture or Meshy's model. */
  checkLabel?: string;
  stopping: boolean;
  end: { ok: boolean; words: string; done?: BuildDone } | null;
}
