/*
 * Runs `libraryFile()` against a fake `plm` to check what it returns, what it announces and what
 * it cleans up. The fake records an unfinished draft and an open session in `left`, so an empty
 * set means that nothing stayed behind. Tests replace single steps to make them fail, refuse or
 * stop midway.
 */
import { expect, test, vi } from 'vitest';
import { libraryFile } from './print_file.js';

const reported = vi.fn();
vi.stubGlobal('reportError', reported);

/** A small fake back end. `left` is what it has made or opened. `instead` replaces the result of a step. */
function backEnd(instead: Record<string, () => unknown> = {}) {
  const left = new Set<string>();
  const lines: string[] = [];
  const files = { dir: '/m', blend: '/m/model.blend', glb: '', stl: '/m/model_v2.stl', preview: null };
  // A replacement runs instead of the usual answer, including its change to `left`. A refused
  // `newEmpty` therefore adds no draft, while a refused `editApply` leaves a draft and a session
  // to clean up.
  const step = (name: string, otherwise: () => unknown) => async () => (instead[name] ?? otherwise)();
  vi.stubGlobal('plm', {
    parts: {
      newEmpty: step('newEmpty', () => (left.add('draft'), { ok: true, files })),
      dropDraft: async () => left.delete('draft'),
      stop: async () => {},
    },
    t3d: {
      editOpen: step('editOpen', () => (left.add('session'), { ok: true, sid: 's', snap: 0 })),
      editApply: step('editApply', () => ({ ok: true, snap: 1 })),
      editSave: step('editSave', () => (left.clear(), { ok: true, files, preview: 'x', size: null })),
      editClose: async () => left.delete('session'),
      editCancel: async () => {},
    },
  });
  const make = (signal?: AbortSignal) =>
    libraryFile({
      design: 'mug',
      title: 'Mug Ava',
      name: 'Mug',
      signal,
      onStep: (line) => void lines.push(line),
    });
  return { make, left, lines };
}

test('a design becomes a saved model, and each step is announced', async () => {
  const { make, left, lines } = backEnd();
  expect(await make()).toMatchObject({ ok: true, files: { stl: '/m/model_v2.stl' }, preview: 'x' });
  expect(lines).toEqual(['Opening the 3D engine…', 'Making Mug…', 'Saving the print file…']);
  expect(left.size).toBe(0);
});

test.each([
  ['newEmpty', "A new model couldn't be made."],
  ['editOpen', "The model couldn't be opened."],
  ['editApply', "The design couldn't be made with these settings."],
  ['editSave', "The file couldn't be saved."],
])('a failure in %s is returned, and leaves neither a folder nor an open model', async (name, sorry) => {
  // Each call replaces the global `plm`, so `make()` has to run before the next back end is set
  // up.
  const refuse = (answer: object) => backEnd({ [name]: () => answer });
  const own = refuse({ ok: false, error: 'Its own reason.' });
  expect(await own.make()).toEqual({ ok: false, error: 'Its own reason.' });
  expect(own.left.size).toBe(0);
  expect(await refuse({ ok: false }).make()).toEqual({ ok: false, error: sorry });

  const fault = new TypeError("Cannot read properties of undefined (reading 'stl')");
  const broken = backEnd({ [name]: () => Promise.reject(fault) });
  expect(await broken.make()).toEqual({ ok: false, error: "The file couldn't be made." });
  // The mock is shared by all cases and never reset, so only its latest call is compared.
  expect(reported).toHaveBeenLastCalledWith(fault);
  expect(broken.left.size).toBe(0);
});

test('a Stop during a step leaves nothing, but after the save the file is kept', async () => {
  const stop = new AbortController();
  // The step itself still succeeds, so the Stop has to be noticed after its answer arrives.
  const early = backEnd({ editApply: () => (stop.abort(), { ok: true, snap: 1 }) });
  expect(await early.make(stop.signal)).toMatchObject({ ok: false, stopped: true });
  expect(early.left.size).toBe(0);

  const late = new AbortController();
  const files = { stl: 'kept' };
  const { make } = backEnd({ editSave: () => (late.abort(), { ok: true, files }) });
  expect(await make(late.signal)).toMatchObject({ ok: true, files });
});

test("the owner's own models only delay a file, and a Stop doesn't end them", async () => {
  vi.useFakeTimers();
  const busy = { ok: false, busy: true, error: 'Busy.' };
  let refusals = 0;
  const files = { blend: '/m/model.blend' };
  // Both steps share the counter: calls 0 and 2 are refused, calls 1 and 3 succeed. That makes one
  // wait for each step, and so two "Waiting" lines.
  const once = (answer: object) => () => (refusals++ % 2 === 0 ? busy : answer);
  const { make, lines } = backEnd({
    newEmpty: once({ ok: true, files }),
    editOpen: once({ ok: true, sid: 's', snap: 0 }),
  });
  // Not awaited yet, because the fake clock has to move before the waits can end.
  const made = make();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await made).toMatchObject({ ok: true });
  expect(lines.filter((line) => line.startsWith('Waiting'))).toHaveLength(2);

  const stop = new AbortController();
  const full = backEnd({ newEmpty: () => busy });
  // The spy has to come after `backEnd()`, which puts a new `plm` in place.
  const stopped = vi.spyOn(plm.parts, 'stop');
  const never = full.make(stop.signal);
  await vi.advanceTimersByTimeAsync(100);
  stop.abort();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await never).toMatchObject({ ok: false, stopped: true });
  expect(stopped).not.toHaveBeenCalled();
  vi.useRealTimers();
});
