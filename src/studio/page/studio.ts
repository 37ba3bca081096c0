import { addFeature } from '../../office/page/api.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FieldValue } from '../core/channels.js';
import type { StudioScreen } from '../core/photo_hooks.js';
import type { MakerRequest } from './api.js';
import { own } from './own.js';
import type { StudioOpenOptions } from './view.js';
import { listen, stuBtnSync } from './runs.js';
import { STU } from './state.js';

let screen: typeof import('./window.js') | undefined;
/** Loads the Studio's window when it is first needed, because it is large. */
const loadWindow = async () => (screen ??= await import('./window.js'));

const MOST_PARAMS = 20;

/** Opens a maker for another feature, with a file and values for some of its fields. */
async function openFor(request?: Partial<MakerRequest>): Promise<void> {
  const { recipe, input, params } = request ?? {};
  const { openStudio } = await loadWindow();
  if (typeof recipe !== 'string' || typeof input !== 'string') return openStudio();
  const kept = Object.entries(params ?? {})
    .slice(0, MOST_PARAMS)
    .filter(([key, value]) => /^[a-z_]{1,30}$/.test(key) && fits(value));
  return openStudio({ recipe, input, ...(kept.length > 0 && { params: Object.fromEntries(kept) }) });
}

function fits(value: FieldValue): boolean {
  if (typeof value === 'string') return value.length <= 40;
  return typeof value === 'boolean' || Number.isFinite(value);
}

addFeature({
  buttons: [
    {
      id: 'studioBtn',
      label: '3D Studio',
      title: 'Ready-made makers: prints, logos, model tools and scenes',
      open: async () => (await loadWindow()).openStudio(),
    },
  ],
  create(office) {
    own.office = office;
    listen();
    globalThis.PLM_STUDIO_OPEN = openFor;
    const studio = {
      open: async (options: StudioOpenOptions) => (await loadWindow()).openStudio(options),
      again: async (item: InboxItem) => (await loadWindow()).stuAgain(item),
      syncButton: stuBtnSync,
      // For the photo add-on.
      view: () => STU.view,
      side: () => screen?.redraw(),
      input: () => screen?.redraw(),
      cat: () => STU.cat,
    } satisfies StudioScreen & Record<string, unknown>;
    return { studio };
  },
});
