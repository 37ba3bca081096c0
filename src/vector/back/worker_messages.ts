import type { VectorizeResult } from '../core/result.js';
import type { VectorizeInput } from '../core/vector_core.js';

/** The contents of both tracer files. Null for a file that is missing or differs from what the build made. */
export interface TracerFiles {
  main: Uint8Array | null;
  fallback: Uint8Array | null;
}

export interface TraceJob extends VectorizeInput {
  opts: Record<string, unknown>;
}

export type TraceMessage =
  | { type: 'progress'; text: string }
  | { type: 'done'; r: VectorizeResult }
  | { type: 'error'; plain: boolean; message: string };
