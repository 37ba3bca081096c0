import type { Paper } from '../../base/core/paper.js';
import type { Result } from '../../base/core/result.js';
import type { Edit } from '../../editor/core/contract.js';

interface DrawingOptions {
  sheet?: Paper;
  title?: string;
  /** The ids of the parts to draw, if not all. */
  ids?: readonly string[];
}

export interface Drawing {
  token: string;
  name: string;
  pages: number;
  /** The parts to print. Those to buy, such as screws, are in `buy`. */
  list: { name: string | number; kind: string | number; size: string | number; qty: string | number }[];
  buy: { name: string | number; qty: string | number }[];
}

export interface JointCheck {
  kind: string;
  free: boolean;
  /** The angle at which the joint stops, in degrees. For threads, the play in millimeters. Null for snap joints. */
  at: number | null;
  text: string;
  strain_pct: number | null;
  max_pct: number | null;
  safe: boolean;
}

/** What the Part maker needs besides edits: drawings of the open model, and whether its joints move. */
export interface CadCalls {
  drawing(sid: string, base: number, ops: readonly Edit[], options: DrawingOptions): Result<Drawing>;
  check(sid: string, base: number, ops: readonly Edit[], part: string): Result<JointCheck>;
  open(token: string): Result;
  show(token: string): Result;
}
