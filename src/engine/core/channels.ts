import { call, event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';

export interface EngineState {
  /** 'failing': it is there, but didn't start when it was last needed. */
  state: 'idle' | 'downloading' | 'checking' | 'unpacking' | 'ready' | 'failing' | 'missing' | 'error';
  pct?: number;
  /** Megabytes that are here, and of how many. */
  mb?: number;
  total?: number;
  /** Seconds left. */
  eta?: number | null;
  /** Megabytes to download. */
  size?: number;
  error?: string;
}

export interface EngineStatus {
  /** An engine is there, Pelmora's own or the owner's. */
  found: boolean;
  engine: EngineState;
  /** A Tripo key is saved. */
  tripo: boolean;
  /** 3D builds under way. */
  running: number;
  /** The Models folder. */
  dir: string;
  cold?: boolean;
}

export const ENGINE = {
  status: call<() => EngineStatus>('3d:status'),
  engineSetup: call<() => Result>('3d:engine-setup'),
  onEngine: event<EngineState>('3d:engine'),
};
