import { addFeature } from '../../office/page/api.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FieldValue } from '../core/channels.js';
import type { StudioScreen } from '../core/photo_hooks.js';
import type { MakerRequest } from './api.js';
import { own } from './own.js';
import type { OpenOptions } from './view.js';
import { activeHtml, listen, runs, stopRun, syncButton } from './runs.js';

let screen: typeof import('./window.js') | undefined;
/** The forms are heavy, and the office needs only the runs. */
const whole = async () => (screen ??= await import('./window.js'));

const MOST_PARAMS = 20;

/** From other pages: a maker with a file and some of its fields. */
async function openFor(request?: Partial<MakerRequest>): Promise<void> {
  const { recipe, input, params } = request ?? {};
  const { open } = await whole();
  if (typeof recipe !== 'string' || typeof input !== 'string') return open();
  const kept = Object.entries(params ?? {})
    .slice(0, MOST_PARAMS)
    .filter(([key, value]) => /^[a-z_]{1,30}$/.test(key) && fits(value));
  return open({ recipe, input, ...(kept.length > 0 && { params: Object.fromEntries(kept) }) });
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
      open: async () => (await whole()).open(),
    },
  ],
  create(office) {
    own.office = office;
    listen();
    document.addEventListener('click', ({ target }) => {
      const { studioShow, studioStop } =
        (target as Element).closest<HTMLElement>('[data-studio-show], [data-studio-stop]')?.dataset ?? {};
      if (studioStop) stopRun(studioStop);
      if (studioShow) void whole().then(({ open }) => open({ jobId: studioShow }));
    });
    globalThis.PLM_STUDIO_OPEN = openFor;
    const studio = {
      open: async (options: OpenOptions) => (await whole()).open(options),
      again: async (item: InboxItem) => (await whole()).again(item),
      activeHtml,
      activeIds: () => [...runs.keys()],
      syncButton,
      // For the photo makers' add-on.
      view: () => screen?.view() ?? null,
      side: () => screen?.redraw(),
      input: () => screen?.redraw(),
      cat: () => screen?.catalogue() ?? [],
    } satisfies StudioScreen & Record<string, unknown>;
    return { studio };
  },
});
