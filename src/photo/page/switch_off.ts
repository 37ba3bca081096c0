import { h } from '../../base/page/dom.js';
import type { PhotoForm, StudioScreen } from '../../studio/core/photo_hooks.js';
import { loaded, canEnlarge, photo, soon } from './availability.js';

/**
 * Disables the options in the form that this computer or this version can't run. Each field's element has the field's
 * key in `data-k`.
 */

const boxOf = (key: string) => document.querySelector<HTMLElement>(`[data-k="${key}"]`);

export async function switchOff(studio: StudioScreen, view: PhotoForm): Promise<void> {
  if (view.d.id === 'image_svg') {
    await loaded;
    if (!canEnlarge() && studio.view() === view) disableCleanUp(view);
    return;
  }
  if (view.d.local !== 'photo' || soon(view.d.id)) return;
  const values = { ...view.vals, quality: 'auto', model: 'auto' };
  const plan = await photo.plan(view.d.id, values).catch(() => null);
  if (!plan?.ok || studio.view() !== view) return;
  if (view.d.id === 'photo_enlarge' && !plan.bestEnlarge)
    disableChoice(view, 'model', 'best', plan.webgpu ? 'coming in an update' : 'needs a graphics card');
  if (view.d.id === 'photo_studio' && !plan.bestCutout)
    disableChoice(view, 'quality', 'best', 'coming in an update');
}

function disableCleanUp(view: PhotoForm): void {
  view.vals.preclean = false;
  const box = boxOf('preclean');
  const input = box?.querySelector('input');
  if (!box || !input) return;
  if (!input.disabled) box.querySelector('label span')?.append(' ', h('span.tag', 'coming soon'));
  input.checked = false;
  input.disabled = true;
  box.title = 'Coming soon, in a free update';
  box.classList.add('photo-off');
}

function disableChoice(view: PhotoForm, key: string, value: string, reason: string): void {
  const choices = [
    ...(boxOf(key)?.querySelectorAll<HTMLInputElement | HTMLOptionElement>('input, option') ?? []),
  ];
  const choice = choices.find((option) => option.value === value);
  if (!choice) return;
  choice.disabled = true;
  const shown = choice.closest('label') ?? choice;
  shown.title = reason;
  shown.classList.add('photo-off');
  if (choice instanceof HTMLOptionElement && !choice.text.endsWith(`(${reason})`))
    choice.text = `${choice.text} (${reason})`;
  if (view.vals[key] !== value) return;
  view.vals[key] = 'auto';
  const auto = choices.find((option) => option.value === 'auto');
  if (auto instanceof HTMLInputElement) auto.checked = true;
  else if (auto) auto.selected = true;
}
