import { PlainError } from '../../base/core/plain_error.js';
/**
 * The changes a model in the editor can take. The page builds them and the engine's scripts carry them out;
 * every list passes checkOps in between. Each operation's own fields are between those two.
 */
const EDITING = `xform delete color rename duplicate mirror add union difference intersect join bevel simplify mod_add
  mod_set mod_show mod_move mod_apply mod_remove tomesh remesh subdiv mesh cut part part_update pose skin round joint`;
const SHAPE_TOOLS = 'deform repeat scatter block hole_cut align';
const MINI_MAKER = 'shape expression dress minify';
const SCULPTING = 'sculpt_detail sculpt_cleanup sculpt_levels supports';
const OTHERS = 'cad_new cad_rebuild cad_hw_place motion_rig paint_finish paint_layer paint_flatten';

/** Points, faces, sculpt layers and pictures are too large for lists: they travel as bytes. */
export const BLOB_OPS: ReadonlySet<string> = new Set([
  'verts',
  'facemat',
  'sculpt_layers',
  'lv_light',
  'paint_image',
]);
export const OPS: ReadonlySet<string> = new Set([
  ...[EDITING, SHAPE_TOOLS, MINI_MAKER, SCULPTING, OTHERS].join(' ').split(/\s+/),
  ...BLOB_OPS,
]);

export interface EditOp {
  op: string;
  blob?: Uint8Array;
  [field: string]: unknown;
}

const MAX_OPS = 500;
export const MAX_BLOB = 80 * 1024 * 1024;
const MAX_JSON = 32_000_000;

/** Gives the list back, or throws a sentence for the owner. File names are only ever chosen by the back end. */
export function checkOps(ops: unknown): EditOp[] {
  const refuse = (why: string): never => {
    throw new PlainError(why);
  };
  const TOO_MANY = 'Too many changes at once.';
  if (!Array.isArray(ops) || ops.length > MAX_OPS) return refuse(TOO_MANY);
  let bytes = 0;
  for (const op of ops as unknown[]) {
    if (typeof op !== 'object' || op === null || Array.isArray(op)) return refuse('Unknown change.');
    const { op: name, blob } = op as EditOp;
    if (!OPS.has(name) || 'path' in op) refuse('Unknown change.');
    if (BLOB_OPS.has(name)) {
      if (!(blob instanceof Uint8Array) || blob.byteLength > MAX_BLOB)
        return refuse('That change is too big.');
      bytes += blob.byteLength;
    } else if ('blob' in op) refuse('Unknown change.');
  }
  if (bytes > 2 * MAX_BLOB) refuse(TOO_MANY);
  if (jsonLength(ops as EditOp[]) > MAX_JSON) refuse(TOO_MANY);
  return ops as EditOp[];
}

/** The length of the list as JSON without its bytes. A replacer is slow on long selections: only the few long lists need it. */
function jsonLength(ops: readonly EditOp[]): number {
  const { length } = JSON.stringify(ops.map((op) => (op.blob ? { ...op, blob: 0 } : op)));
  if (length <= MAX_JSON) return length;
  return JSON.stringify(ops, (key, value: unknown) => (key === 'blob' ? 0 : value)).length;
}

/** How long the engine may work on a list; making a mini can take minutes. */
export function stepMs(ops: readonly EditOp[]): number {
  return ops.some((op) => op.op === 'minify') ? 900_000 : 300_000;
}
