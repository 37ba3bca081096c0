import { shortDate } from '../../base/core/dates.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import { h } from '../../base/page/dom.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { press } from '../../base/page/kit/drawn.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { topLayer } from '../../base/page/kit/layers.js';
import type { UnsavedCalls, UnsavedModel } from '../../editor/core/channels.js';
import { redraw, workshop } from './state.js';

/** Backs up unsaved changes, so that they survive a crash or a power cut. */

const back = calls<UnsavedCalls>('unsaved');
/**
 * Milliseconds between backups, and so the most work that can be lost. Each backup contains all changes, and one long
 * brush stroke can take megabytes.
 */
const BACKUP_EVERY = 3000;

const RETRY_AFTER = 300;

type Open = Parameters<typeof back.keep>;
let timer = 0;
/** Call this after each change of the open model. */
export function keepSoon(note: () => Open | null): void {
  timer ||= window.setTimeout(() => {
    timer = 0;
    // If a backup fails, the owner isn't told: the next change tries again.
    void keepNow(note());
  }, BACKUP_EVERY);
}

export const keepNow = async (open: Open | null) => open && attempt(back.keep(...open));

type GoOn = (model: UnsavedModel) => unknown;

/** At startup, offers the newest model that was open when Pelmora crashed. */
export async function offerUnsaved(goOn: GoOn): Promise<void> {
  const answer = await attempt(back.newest());
  if (!answer.ok || !answer.model) return;
  const { model } = answer;
  const offer = (workshop.unsaved = { model, goOn: () => goOn(model) });
  // Waits until other startup dialogs are closed, since the model would open underneath them.
  while (topLayer()) await new Promise((done) => setTimeout(done, RETRY_AFTER));
  if (workshop.unsaved !== offer) return;
  const end = (go: boolean) => {
    layer.remove();
    if (go) void goOn(model);
  };
  const layer = dialog({
    id: 'unsavedModel',
    title: 'Go on with your 3D model?',
    body: h(
      'div.stack',
      h('p', `Pelmora closed before “${model.task}” was saved. Your changes are still here.`),
      h('p.hint', `Last changed ${shortDate(model.at)}`),
    ),
    foot: [
      onEscape(button('Not now', () => end(false))),
      h('button.btn.primary', { type: 'submit', autofocus: true }, 'Go on'),
    ],
    onsubmit: () => end(true),
  });
  openOver(layer);
}

/** The same offer above the list of models, until the owner decides. */
export function unsavedLine(): Drawn {
  if (!workshop.unsaved) return null;
  const { model, goOn } = workshop.unsaved;
  return el(
    'div#wsUnsaved.card.row',
    { key: 'unsaved' },
    el('p.grow', el('b', model.task), ` wasn't saved. Last changed ${shortDate(model.at)}.`),
    press('Throw away', () => throwAway(model)),
    press('Go on', goOn),
  );
}

async function throwAway({ id, task }: UnsavedModel): Promise<void> {
  const question = { title: 'Throw these changes away?', text: `“${task}” was never saved with them.` };
  if (await workshop.office.confirm({ ...question, yes: 'Throw away' })) await forget(id);
}

export async function forget(id: string): Promise<void> {
  workshop.unsaved = null;
  await attempt(back.drop(id));
  redraw();
}

export const resume = (sid: string, id: string) => attempt(back.resume(sid, id));
