import { call, event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';

export interface EngineState {
  /** 'failing': the engine is installed, but its last start failed. */
  state: 'idle' | 'downloading' | 'checking' | 'unpacking' | 'ready' | 'failing' | 'missing' | 'error';
  pct?: number;
  /** Megabytes downloaded so far, out of `total`. */
  mb?: number;
  total?: number;
  /** Estimated seconds left. */
  eta?: number | null;
  /** Size of the download in megabytes. */
  size?: number;
  error?: string;
}

export interface EngineStatus {
  /** Whether an engine is installed, either Pelmora's or the owner's own. */
  found: boolean;
  engine: EngineState;
  /** Whether an API key for the AI service Tripo is saved. */
  tripo: boolean;
  /** Number of 3D builds that are running. */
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
