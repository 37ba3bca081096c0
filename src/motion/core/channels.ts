import { event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { Edit } from '../../editor/core/contract.js';
import type { GameOptions, Level, MotionRequest, MotionSpec } from './spec.js';

export interface MotionFile {
  token: string;
  name: string;
  kind: MotionSpec['kind'];
  still: boolean;
  frames: number | null;
  seconds: number | null;
  width: number | null;
  height: number | null;
  bytes: number;
}

export interface GameFile {
  level: Level;
  name: string;
  token: string;
  tris: number;
  bytes: number;
}

/** Makes videos, photos and game files of the open model. The editor can be used meanwhile. */
export interface MotionCalls {
  make(sid: string, base: number, ops: readonly Edit[], request: MotionRequest): Result<MotionFile>;
  game(
    sid: string,
    base: number,
    ops: readonly Edit[],
    options: GameOptions,
  ): Result<{ files: GameFile[]; tex: number }>;
  stop(): Result<{ running: boolean }>;
  busy(): Result<{ busy: boolean }>;
  open(token: string): Result;
  show(token: string): Result;
}

export const MOTION_PROGRESS = event<{ text: string; pct: number | null }>('z48:motion:progress');
