import type { CONN, DIMS, MAGNETS, SIDES } from './tables.js';

type Axis = 'X' | 'Y' | 'Z';
type Side = (typeof SIDES)[number];
type Conn = (typeof CONN)[keyof typeof CONN];
export type Values = Record<string, string | number | boolean>;

/** One checked step of a plan. All sizes are in millimeters. */
export type PlanStep =
  | { op: 'cut'; how: 'half'; part: string; conn: Conn; axis: Axis | 'auto' }
  | { op: 'cut'; how: 'at'; part: string; conn: Conn; from: Side; dist: number }
  | { op: 'cut'; how: 'click'; part: string; conn: Conn; axis: Axis }
  | { op: 'cut'; how: 'body'; body: string; target: string; conn: Conn }
  | { op: 'hole'; kind: 'magnet'; where: Side | 'click'; part: string; magnet: (typeof MAGNETS)[number] }
  | { op: 'hole'; kind: 'peg' | 'hole'; where: Side | 'click'; part: string; dia: number; depth: number }
  | {
      op: 'hole_block';
      shape: 'round' | 'square';
      where: 'top' | 'bottom' | 'click';
      part: string;
      size: number;
      /** Null means right through the part. */
      depth: number | null;
    }
  | { op: 'scale'; part: string; percent: number }
  /** `only` scales in that direction alone, instead of in proportion. */
  | { op: 'scale'; part: string; dim: (typeof DIMS)[number]; size: number; only?: true }
  /** `text` describes the change to the owner. */
  | { op: 'set'; part: string; values: Values; text: string }
  | { op: 'move'; part: string; dx: number; dy: number; dz: number }
  | { op: 'rotate'; part: string; axis: Axis; deg: number }
  | { op: 'mirror'; part: string; axis: Axis }
  | { op: 'drop' | 'center' | 'measure'; part: string }
  | { op: 'simplify'; part: string; percent: number }
  | { op: 'supports'; on: boolean };
