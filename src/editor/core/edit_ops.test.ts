/*
 * Tests the limits of checkOps from both sides, with lists that just fit and lists that just
 * don't, and then the time limits from stepMs.
 */
import { describe, expect, test } from 'vitest';
import { checkOps, MAX_BLOB, stepMs } from './edit_ops.js';

const xform = { op: 'xform' };
const verts = (blob: unknown) => ({ op: 'verts', blob });
/**
 * Exactly the limit for one change. Using it twice in a list reaches the limit for all bytes,
 * because checkOps adds up lengths even if the buffer is the same.
 */
const big = new Uint8Array(MAX_BLOB);

describe('valid lists are returned unchanged', () => {
  test.each([
    ['nothing', []],
    ['500 changes', Array(500).fill(xform)],
    ['160 MiB of points', [verts(big), verts(big), verts(new Uint8Array())]],
    ['a nested path', [{ op: 'part', params: { path: 'x' } }]],
  ])('%s', (_name, ops) => {
    expect(checkOps(ops)).toBe(ops);
  });
});

// The sentence shows which check refused the list. Changes are checked in order, so the unknown
// one wins over the big one after it. `toString` is inherited, not a field of FIELDS itself, and a
// `path` counts even when undefined.
test.each([
  ['no list', 'xform', 'Too many changes at once.'],
  ['501 changes', Array(501).fill(xform), 'Too many changes at once.'],
  [
    'an unknown change before a big one',
    [{ op: 'toString' }, verts(new Uint8Array(MAX_BLOB + 1))],
    'Unknown change.',
  ],
  ['a file path', [{ op: 'xform', path: undefined }], 'Unknown change.'],
  ['bytes where none belong', [{ op: 'color', blob: new Uint8Array(1) }], 'Unknown change.'],
  ['no bytes', [verts([1, 2])], 'That change is too big.'],
  ['a byte too many', [verts(new Uint8Array(MAX_BLOB + 1))], 'That change is too big.'],
  ['a byte too many in all', [verts(big), verts(big), verts(new Uint8Array(1))], 'Too many changes at once.'],
  ['too much text', [{ op: 'mesh', text: 'x'.repeat(32_000_000) }], 'Too many changes at once.'],
])('%s is refused', (_name, ops, sentence) => {
  expect(() => checkOps(ops)).toThrow(sentence);
});

test('making a mini gets more time', () => {
  expect(stepMs([xform])).toBe(300_000);
  expect(stepMs([xform, { op: 'minify' }])).toBe(900_000);
});
