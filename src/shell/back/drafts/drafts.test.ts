/*
 * Tests the deletion of drafts on real folders in a temporary directory. The clock, the pauses,
 * the timers and the deletion of a single entry are replaced, so retries take no time and a file
 * can be made to look in use. Each call of drafts() builds a new instance, and instances share
 * only the folders and pending.json, as two runs of the application would.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { DRAFT_MARK } from '../../../models/core/model.js';
import { createDrafts, type DraftOptions } from './drafts.js';

const HOUR = 3_600_000;
let dir: string;
let time: number;
let waits: number[];
let timers: { f: () => void; ms: number }[];
/** Names of files that another program has open. */
let held: Set<string>;

beforeEach(() => {
  dir = tempDir();
  // An hour ahead of the real clock, so that files created by a test are already older than the
  // ten minutes for which sweepAll spares a new draft.
  time = Date.now() + HOUR;
  waits = [];
  timers = [];
  held = new Set();
});

const drafts = (more: Partial<DraftOptions> = {}) =>
  createDrafts({
    modelsDir: () => join(dir, 'Models'),
    pendingFile: () => join(dir, 'pending.json'),
    now: () => time,
    // Pauses and timers are only recorded. A test checks their lengths, and no timer's function
    // runs by itself.
    wait: async (ms) => void waits.push(ms),
    later: (f, ms) => void timers.push({ f, ms }),
    async removeEntry(path) {
      // EBUSY is one of the codes that remove() retries. An error without such a code would end
      // the attempts at once.
      if (held.has(basename(path))) throw Object.assign(new Error('held'), { code: 'EBUSY' });
      await rm(path, { recursive: true, force: true });
    },
    ...more,
  });

function folder(name: string, ...files: string[]): string {
  const path = join(dir, 'Models', name);
  mkdirSync(path, { recursive: true });
  for (const file of files) writeFileSync(join(path, file), '');
  return path;
}

test('sweeping deletes only unsaved drafts and unfinished imports', async () => {
  const deleted = [
    folder('2026-01-01 1200 draft', DRAFT_MARK, 'model.blend'),
    folder('2026-01-01 1200 import', 'original.stl', 'Original.MTL'),
  ];
  // Each of these fails a different check: a saved model, a file that isn't part of an import, an
  // empty folder, a name without a date, and a folder that isn't directly in Models.
  const kept = [
    folder('2026-01-01 1200 saved', DRAFT_MARK, 'Model_v2.blend'),
    folder('2026-01-01 1200 mine', 'original.stl', 'notes.txt'),
    folder('2026-01-01 1200 empty'),
    folder('My models', DRAFT_MARK),
    folder('2026-01-01 1200 outer/2026-01-01 1200 inner', DRAFT_MARK),
  ];
  const elsewhere = join(dir, '2026-01-01 1200 elsewhere');
  mkdirSync(elsewhere);
  writeFileSync(join(elsewhere, DRAFT_MARK), '');
  // The link has a dated name and leads to a real draft, but lstat sees a link and not a
  // directory, so neither it nor its target is touched.
  symlinkSync(elsewhere, join(dir, 'Models', '2026-01-01 1200 link'));

  expect(await drafts().sweepAll()).toEqual({ removed: 2, left: 0 });
  for (const path of deleted) expect(existsSync(path), path).toBe(false);
  for (const path of [...kept, join(elsewhere, DRAFT_MARK)]) expect(existsSync(path), path).toBe(true);
  for (const path of [...kept, elsewhere, join(dirname(elsewhere), 'Models', '2026-01-01 1200 link')])
    expect(await drafts().remove(path)).toEqual({ ok: false, error: 'not a draft' });
});

test('discarding a draft keeps what the owner made from it', async () => {
  const path = folder('2026-01-01 1200 draft', DRAFT_MARK, 'model.blend', 'model.glb', 'Box drawing.pdf');
  // A subfolder is only removed with rmdir, which fails for photos because it holds a picture and
  // succeeds for the empty videos. The drawing stays for the same reason: rmdir can't delete a
  // file.
  const photo = join(folder('2026-01-01 1200 draft/photos', 'hero.png'), 'hero.png');
  const videos = folder('2026-01-01 1200 draft/videos');
  expect(await drafts().remove(path)).toEqual({ ok: true });
  expect(readdirSync(path).toSorted()).toEqual(['Box drawing.pdf', 'photos']);
  expect([existsSync(photo), existsSync(videos)]).toEqual([true, false]);
});

test('a draft that is being edited, was just made, or is arriving from another computer stays', async () => {
  const path = folder('2026-01-01 1200 draft', DRAFT_MARK);
  const arriving = folder('2026-01-01 1200 import', 'original.stl');
  const none = { removed: 0, left: 0 };
  expect(await drafts({ isOpen: () => true }).sweepAll()).toEqual(none);
  expect(await drafts({ busy: () => Promise.resolve(true) }).sweepAll()).toEqual(none);
  // Back to the real time, the marker is only moments old, which is less than ten minutes.
  time -= HOUR;
  expect(await drafts().sweepAll()).toEqual(none);
  time += HOUR;
  // Only the unfinished import is spared by keepOrphans. The draft beside it is still deleted.
  expect(await drafts({ keepOrphans: () => true }).sweepAll()).toEqual({ removed: 1, left: 0 });
  expect([existsSync(path), existsSync(arriving)]).toEqual([false, true]);
});

test('a draft in use is tried six times, remembered, and deleted once it is free', async () => {
  const path = folder('2026-01-01 1200 draft', 'a.blend', DRAFT_MARK);
  held.add('a.blend');
  const mine = drafts();
  expect(await mine.remove(path)).toEqual({ ok: false, pending: true, error: 'EBUSY' });
  // Five pauses lie between six attempts. There is no pause after the last one.
  expect(waits).toEqual([150, 300, 600, 1200, 2400]);
  // The marker is deleted last, so the failure on a.blend leaves it in place and the folder can
  // still be recognized as a draft later.
  expect(existsSync(join(path, DRAFT_MARK))).toBe(true);
  expect(timers.map(({ ms }) => ms)).toEqual([60_000]);
  expect(await mine.sweepPending()).toEqual({ removed: 0, left: 1 });

  held.clear();
  // A new instance finds the folder through pending.json, as after a restart. With its last entry
  // gone, the file is deleted too.
  expect(await drafts().sweepPending()).toEqual({ removed: 1, left: 0 });
  expect(existsSync(path)).toBe(false);
  expect(existsSync(join(dir, 'pending.json'))).toBe(false);
});

test('a folder that was remembered a month ago, or is a new draft by now, is taken off the list and kept', async () => {
  const fresh = folder('2026-01-01 1200 draft', DRAFT_MARK);
  const old = folder('2026-01-01 1201 old', DRAFT_MARK);
  // An old marker, so that the new-draft check doesn't apply and only the age of the list entry,
  // 31 days against a limit of 30, decides.
  utimesSync(join(old, DRAFT_MARK), 1, 1);
  // An hour before the marker of the fresh folder was written. A marker more than a second newer
  // than its entry means a new draft under the old name.
  const at = Date.now() - HOUR;
  const dirs = [
    { dir: fresh, at },
    { dir: old, at: at - 31 * 24 * HOUR },
    { dir: 5, at },
  ];
  writeFileSync(join(dir, 'pending.json'), JSON.stringify({ dirs }));
  // Entries that are dropped count neither as removed nor as left, and this includes the one whose
  // dir isn't a string.
  expect(await drafts().sweepPending()).toEqual({ removed: 0, left: 0 });
  expect([existsSync(fresh), existsSync(old)]).toEqual([true, true]);
});

test('an import that is still arriving stays on the list', async () => {
  const path = folder('2026-01-01 1200 import', 'original.stl');
  writeFileSync(join(dir, 'pending.json'), JSON.stringify({ dirs: [{ dir: path, at: time }] }));
  // Unlike a stale entry, a spared import counts as left and is checked again at the next sweep.
  expect(await drafts({ keepOrphans: () => true }).sweepPending()).toEqual({ removed: 0, left: 1 });
  expect(readFileSync(join(dir, 'pending.json'), 'utf8')).toContain('import');
});
