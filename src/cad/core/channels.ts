import type { Paper } from '../../base/core/paper.js';
import type { Result } from '../../base/core/result.js';
import type { Edit } from '../../editor/core/contract.js';

interface DrawingOptions {
  sheet?: Paper;
  title?: string;
  /** Only these parts. */
  ids?: readonly string[];
}

export interface Drawing {
  token: string;
  name: string;
  pages: number;
  /** What to print, and what to buy. */
  list: { name: string | number; kind: string | number; size: string | number; qty: string | number }[];
  buy: { name: string | number; qty: string | number }[];
}

export interface JointCheck {
  kind: string;
  free: boolean;
  /** Where it stops: degrees, or for threads the play. */
  at: number | null;
  text: string;
  strain_pct: number | null;
  max_pct: number | null;
  safe: boolean;
}

/** What the Part maker needs beside edits: the open model as a drawing, and whether its joints move. */
export interface CadCalls {
  drawing(sid: string, base: number, ops: readonly Edit[], options: DrawingOptions): Result<Drawing>;
  check(sid: string, base: number, ops: readonly Edit[], part: string): Result<JointCheck>;
  open(token: string): Result;
  show(token: string): Result;
}
