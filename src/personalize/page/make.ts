import { attempt } from '../../base/page/attempt.js';
import type { Failure } from '../../base/core/result.js';
import { uid } from '../../base/core/uid.js';
import { libraryFile } from '../../parts/page/api.js';
import type { FieldValue } from '../../studio/core/channels.js';
import type { ReadyRow } from '../core/order_row.js';
import { count, own, ST } from './state.js';

/** What became of one order's print file. */
export type MadeState =
  | { is: 'making'; line: string }
  | {
      is: 'made';
      stl: string | null;
      obj: string | null;
      /** A file in the model's folder. */
      file: string;
      /** A PNG in base64. */
      preview: string | null;
      error?: string;
    }
  | { is: 'failed'; error: string };

/** Files that are made one after another. */
export interface Making {
  total: number;
  /** How many are behind it, whatever became of them. */
  done: number;
  stop: AbortController;
}

const MOST_LETTERS = 160;
const BUSY_WAIT = 4000;

/** Where the lines of the Studio's runs go. */
const JOBS = new Map<string, (line: string) => void>();

export function listen(): void {
  plm.studio.onProgress(({ jobId, text }) => JOBS.get(jobId)?.(text.slice(0, MOST_LETTERS)));
}

/** A pasted order whose choice has no code is known by what it asks for. */
export const keyOf = (row: ReadyRow): string => row.code || JSON.stringify([row.offerId, row.choice]);

export const titleOf = ({ designName, texts }: ReadyRow): string =>
  [...`${designName} ${texts[0] ?? ''}`.trim()].slice(0, 60).join('');

export const isReady = (row: ReadyRow): boolean => !row.flagged && ST.made.get(keyOf(row))?.is !== 'made';

/**
 * Makes the files one after another, also while the dialog is closed: it takes half a minute for each. One that fails
 * doesn't hold up the others.
 */
export async function makeFiles(rows: readonly ReadyRow[]): Promise<void> {
  if (ST.making) return;
  const making = { total: rows.length, done: 0, stop: new AbortController() };
  ST.making = making;
  let failed = 0;
  for (const row of rows) {
    if (making.stop.signal.aborted) break;
    const key = keyOf(row);
    const tell = (line: string) => {
      ST.made.set(key, { is: 'making', line });
      own.redraw();
    };
    tell('Making the file…');
    const result = await makeOne(row, tell, making.stop.signal);
    if (result) ST.made.set(key, result);
    else ST.made.delete(key);
    if (result?.is === 'failed') failed++;
    making.done++;
  }
  ST.making = null;
  own.redraw();
  if (ST.open || making.stop.signal.aborted) return;
  const made = count(making.done - failed, 'print file');
  own.office.note(
    `Sell personalized: ${made} made${failed > 0 ? `, ${failed} couldn't be made` : ''}.`,
    failed > 0,
  );
}

/** Null after a Stop. */
async function makeOne(
  row: ReadyRow,
  tell: (line: string) => void,
  signal: AbortSignal,
): Promise<MadeState | null> {
  const answer =
    row.kind === 'maker' ? await studioFile(row, tell, signal) : await designFile(row, tell, signal);
  if (answer.ok) return answer.made;
  return answer.stopped || signal.aborted
    ? null
    : { is: 'failed', error: answer.error || "The file couldn't be made." };
}

type Answer = { ok: true; made: MadeState } | Failure;

async function studioFile(row: ReadyRow, tell: (line: string) => void, signal: AbortSignal): Promise<Answer> {
  const jobId = `pz${uid()}`;
  const stop = () => void plm.studio.stop(jobId);
  JOBS.set(jobId, tell);
  signal.addEventListener('abort', stop);
  try {
    for (;;) {
      const request = {
        jobId,
        recipe: row.ref,
        title: titleOf(row),
        params: row.params as Record<string, FieldValue>,
      };
      const answer = await plm.studio.run(request);
      if (answer.ok) {
        const { model, preview } = answer;
        if (!model) return { ok: false };
        const { stl, glb } = model;
        return { ok: true, made: { is: 'made', stl, obj: null, file: stl ?? glb, preview } };
      }
      if (!answer.busy || signal.aborted) return { ok: false, stopped: answer.stopped, error: answer.error };
      tell('Waiting for another 3D job to end…');
      await new Promise((done) => setTimeout(done, BUSY_WAIT));
      if (signal.aborted) return { ok: false, stopped: true };
    }
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  } finally {
    JOBS.delete(jobId);
    signal.removeEventListener('abort', stop);
  }
}

async function designFile(row: ReadyRow, tell: (line: string) => void, signal: AbortSignal): Promise<Answer> {
  const answer = await libraryFile({
    design: row.ref,
    params: row.params as Record<string, FieldValue>,
    title: titleOf(row),
    name: row.designName,
    onStep: tell,
    signal,
  });
  if (!answer.ok) return answer;
  const { files, preview } = answer;
  const { stl, obj = null, blend } = files;
  return { ok: true, made: { is: 'made', stl, obj, file: stl ?? blend, preview } };
}

/** Hands a made file to the slicer that the owner picked, or to the first there is. */
export async function openInSlicer(row: ReadyRow): Promise<void> {
  const made = ST.made.get(keyOf(row));
  if (made?.is !== 'made') return;
  const { list, pick } = await plm.slicer.list().catch(() => ({ list: [], pick: null }));
  const slicer = pick ?? list[0]?.id;
  if (slicer === undefined) made.error = 'No slicer was found on this PC. Use Save STL instead.';
  else {
    const files = [made.stl, made.obj].filter((file) => file !== null);
    const sorry = "The slicer couldn't be opened.";
    const answer = await attempt(plm.slicer.open({ files, title: titleOf(row), slicer }), sorry);
    made.error = answer.ok ? undefined : answer.error || sorry;
  }
  own.redraw();
}
