import { describe, expect, it } from 'vitest';
import { AllowList, checkManifest, readAllowList } from './allow_list.js';

type Changed = Record<string, Record<string, unknown> & { files: Record<string, unknown>[] }>;
const changed = (change: (packs: Changed) => void, more = {}) => {
  const list = structuredClone(readAllowList()) as { packs: Changed };
  change(list.packs);
  return { ...list, ...more };
};

describe('the allow-list', () => {
  it('has no problems as shipped, and offers only packs that can be checked', () => {
    expect(checkManifest(readAllowList())).toEqual([]);
    const list = new AllowList(readAllowList());
    expect(list.availableIds()).toEqual(['ort-cpu', 'ort-gpu', 'u2netp', 'birefnet-lite']);
    expect(list.availableIds('enlarge')).toEqual([]);
  });

  it.each<[string, (packs: Changed) => void]>([
    ['licence GPL-3.0 is not allowed', ({ u2netp }) => (u2netp!.licence = 'GPL-3.0')],
    ["refers to a model whose licence isn't allowed", ({ u2netp }) => (u2netp!.label = 'RMBG-2 small')],
    ['u2netp.onnx: size', ({ u2netp }) => (u2netp!.files[0]!.size = 0)],
    ['file name ../x', ({ u2netp }) => (u2netp!.files[0]!.name = '../x')],
    [
      'u2netp.onnx: GitHub links must be release downloads',
      ({ u2netp }) => (u2netp!.files[0]!.urls = ['https://github.com/a/b/raw/main/x.onnx']),
    ],
    [
      'u2netp.onnx: Hugging Face links must be pinned to a commit',
      ({ u2netp }) => (u2netp!.files[0]!.urls = ['https://huggingface.co/a/b/resolve/main/x.onnx']),
    ],
    [
      'u2netp.onnx: npm links need an exact version',
      ({ u2netp }) => (u2netp!.files[0]!.urls = ['https://unpkg.com/x@latest/x.onnx']),
    ],
    [
      'u2netp.onnx: host not allowed: http://unpkg.com/x@1.0.0/x',
      ({ u2netp }) => (u2netp!.files[0]!.urls = ['http://unpkg.com/x@1.0.0/x']),
    ],
  ])('never offers a pack with a problem: %s', (problem, change) => {
    const list = changed(change);
    expect(checkManifest(list)).toEqual([`u2netp: ${problem}`]);
    expect(new AllowList(list).availableIds()).toEqual(['ort-cpu', 'ort-gpu', 'birefnet-lite']);
  });

  it('adds links to the mirror at `ownerBase`, but only if it is pinned', () => {
    const mirror = 'https://github.com/me/models/releases/download/v1/';
    const urls = (ownerBase: string) =>
      new AllowList(changed(() => {}, { ownerBase })).pack('u2netp')!.files[0]!.urls;
    expect(urls(mirror).at(-1)).toBe(`${mirror}u2netp.onnx`);
    expect(urls('https://github.com/me/models/')).toHaveLength(1);
    expect(checkManifest(changed(() => {}, { ownerBase: 'https://github.com/me/models/' }))).toHaveLength(1);
  });
});
