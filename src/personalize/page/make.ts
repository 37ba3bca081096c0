import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { coloredFile, slicerFiles, type ModelFiles } from '../../models/core/model.js';
import { uid } from '../../base/core/uid.js';
import type { SavedPicture } from '../../editor/core/channels.js';
import { arrangeWords } from '../../printer/core/words.js';
import { usualSlicer } from '../../printer/page/api.js';
import { onPlates } from '../../studio/page/api.js';
import { keyOf, type OrderRow, type ReadyRow } from '../core/order_row.js';
import { noteMade, pieceFile, titleOf } from './piece_file.js';
import { back, count, own, ST, type MadeState } from './state.js';

export const stateOf = (row: ReadyRow): MadeState['is'] | undefined => ST.made.get(keyOf(row))?.is;

export const isReady = (row: ReadyRow): boolean => !row.flagged && stateOf(row) !== 'made';

/** Counts the rows in each state: "3 ready · 1 made · 0 with a problem". */
export function tally(rows: readonly OrderRow[]): string {
  const good = rows.filter((row) => row.ok);
  const made = good.filter((row) => stateOf(row) === 'made').length;
  const failed = good.filter((row) => stateOf(row) === 'failed').length;
  const held = good.filter((row) => row.flagged && !['made', 'failed'].includes(stateOf(row) ?? '')).length;
  const also: [number, string][] = [
    [held, 'to look at'],
    [made, 'made'],
    [failed, "couldn't be made"],
  ];
  return [
    `${good.length - made - failed - held} ready`,
    ...also.filter(([n]) => n > 0).map(([n, what]) => `${n} ${what}`),
    `${rows.length - good.length} with a problem`,
  ].join(' · ');
}

/**
 * Marks the rows whose files exist already. They may be from before a restart or from My shop, or were changed in the
 * 3D Workshop.
 */
export const recallMade = (rows: readonly OrderRow[]): void =>
  recall(rows.flatMap((row) => (row.ok && row.made ? [[keyOf(row), row.made]] : [])));

/**
 * Updates all finished pieces to the newest version that the seller has saved. Pieces whose files were deleted can be
 * made again.
 */
export async function renewMade(): Promise<void> {
  const keys = [...ST.made].flatMap(([key, { is }]) => (is === 'made' ? [key] : []));
  const answer = keys.length > 0 ? await attempt(back.files(keys)) : null;
  if (answer?.ok)
    recall(
      keys.flatMap((key, i) => {
        const files = answer.files[i];
        if (!files) ST.made.delete(key);
        return files ? [[key, files]] : [];
      }),
    );
}

function recall(all: readonly [key: string, files: ModelFiles][]): void {
  const fresh = all.filter(([key, { blend, plates }]) => {
    const known = ST.made.get(key);
    if (known?.is !== 'made') return known?.is !== 'making';
    return !known.busy && (known.files.blend !== blend || known.files.plates?.length !== plates?.length);
  });
  for (const [key, files] of fresh) ST.made.set(key, { is: 'made', files, preview: null });
  if (fresh.length > 0) listen();
  void showPictures(fresh);
}

async function showPictures(all: readonly [key: string, files: ModelFiles][]): Promise<void> {
  for (const [key, { preview: path }] of all) {
    const answer = path ? await attempt(plm.t3d.image(path)) : null;
    const made = ST.made.get(key);
    if (!answer?.ok || made?.is !== 'made' || made.preview) continue;
    made.preview = answer.data;
    own.redraw();
  }
}

/** Called when the editor has the picture of a saved model, a moment after the model itself. */
function pictured({ blend, file, png }: SavedPicture): void {
  for (const [key, made] of ST.made) {
    if (made.is !== 'made' || made.files.blend !== blend) continue;
    made.preview = png;
    made.files = { ...made.files, preview: file };
    void attempt(back.made(key, made.files));
    own.redraw();
  }
}
let listening = false;
function listen(): void {
  if (!listening) plm.t3d.onEditPicture(pictured);
  listening = true;
}

/**
 * Makes the files one after another, which takes about half a minute for each. It continues while the dialog is
 * closed, and after a file has failed.
 */
export async function makeFiles(rows: readonly ReadyRow[]): Promise<void> {
  if (ST.making) return;
  listen();
  const making = { total: rows.length, done: 0, stop: new AbortController() };
  ST.making = making;
  const end = own.office.atWork({
    id: uid(),
    by: 'Sell personalized',
    state: 'Making',
    task: () => `File ${Math.min(making.done + 1, making.total)} of ${making.total}`,
    stop: () => making.stop.abort(),
    stopping: () => making.stop.signal.aborted,
  });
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
  end();
  own.redraw();
  if (ST.open || making.stop.signal.aborted) return;
  const made = count(making.done - failed, 'print file');
  own.office.note(
    `Sell personalized: ${made} made${failed > 0 ? `, ${failed} couldn't be made` : ''}.`,
    failed > 0,
  );
}

/** Returns null if it was stopped. */
async function makeOne(
  row: ReadyRow,
  tell: (line: string) => void,
  signal: AbortSignal,
): Promise<MadeState | null> {
  const answer = await pieceFile(row, tell, signal);
  if (!answer.ok)
    return answer.stopped || signal.aborted
      ? null
      : { is: 'failed', error: answer.error || "The file couldn't be made." };
  const { files, preview } = answer;
  return { is: 'made', files, preview };
}

/** Cuts a piece that is larger than the printer, if the seller agrees. */
export async function splitToFit(row: ReadyRow): Promise<void> {
  const made = ST.made.get(keyOf(row));
  if (made?.is !== 'made' || !made.files.stl || made.busy) return;
  const { files } = made;
  const title = titleOf(row);
  const piece = { stl: made.files.stl, colored: coloredFile(files), name: title, count: 1 };
  const answer = await attempt(
    onPlates([piece], { title }, (line) => {
      made.busy = line;
      own.redraw();
    }),
    "The piece couldn't be split.",
  );
  made.busy = undefined;
  made.error = answer.ok ? undefined : answer.error;
  if (answer.ok && answer.plates[0]?.stl !== piece.stl) {
    const plates = answer.plates.map(({ stl, colored = null }) => ({ stl, threemf: colored }));
    made.files = { ...files, plates };
    await noteMade(row, made.files);
  }
  own.redraw();
}

/**
 * Opens a finished piece in the owner's slicer. If it was split onto several plates, each call opens the next plate.
 */
export async function openInSlicer(row: ReadyRow): Promise<void> {
  const made = ST.made.get(keyOf(row));
  if (made?.is !== 'made') return;
  const { plates = [] } = made.files;
  const { plate = 0 } = made;
  const slicer = (await usualSlicer())?.id;
  made.news = undefined;
  if (slicer === undefined) made.error = sysText`No slicer was found on this PC. Use Save STL instead.`;
  else {
    const sorry = "The slicer couldn't be opened.";
    const answer = await attempt(
      plm.slicer.open({ files: slicerFiles(plates[plate] ?? made.files), title: titleOf(row), slicer }),
      sorry,
    );
    made.error = answer.ok ? undefined : answer.error || sorry;
    if (answer.ok) made.news = arrangeWords(answer.plates);
    if (answer.ok && plates.length > 1) {
      made.plate = (plate + 1) % plates.length;
      made.news = `This is plate ${plate + 1} of ${plates.length}. ${made.plate > 0 ? 'Click again for the next one.' : 'That was the last one.'}`;
    }
  }
  own.redraw();
}
