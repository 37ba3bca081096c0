import { PlainError } from '../../base/core/plain_error.js';
import { FIELDS } from './contract.js';

/** The changes that send their points, faces or pictures as bytes in `blob`, because these are too large for JSON. */
export const BLOB_OPS: ReadonlySet<string> = new Set([
  'verts',
  'facemat',
  'sculpt_layers',
  'lv_light',
  'paint_image',
]);

/** One change of a model in the editor, with its fields. The page builds it and the engine's scripts carry it out. */
export interface EditOp {
  op: string;
  blob?: Uint8Array;
  [field: string]: unknown;
}

const MAX_OPS = 500;
export const MAX_BLOB = 80 * 1024 * 1024;
const MAX_JSON = 32_000_000;

/**
 * Returns the list if it is valid, else throws an error with a message for the owner. A change with a `path` is
 * refused, because only the back end may choose files.
 */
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
    if (!Object.hasOwn(FIELDS, name) || 'path' in op) refuse('Unknown change.');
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

/**
 * Returns the length of the list as JSON, without the bytes in `blob`. Only the slow second way also finds a `blob`
 * deeper inside a change, so it is used only if the list seems too long.
 */
function jsonLength(ops: readonly EditOp[]): number {
  const { length } = JSON.stringify(ops.map((op) => (op.blob ? { ...op, blob: 0 } : op)));
  if (length <= MAX_JSON) return length;
  return JSON.stringify(ops, (key, value: unknown) => (key === 'blob' ? 0 : value)).length;
}

/** Returns the engine's time limit for these changes, in milliseconds. Making a mini can take minutes. */
export function stepMs(ops: readonly EditOp[]): number {
  return ops.some((op) => op.op === 'minify') ? 900_000 : 300_000;
}
