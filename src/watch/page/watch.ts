import { attempt } from '../../base/page/attempt.js';
import { on } from '../../base/page/bridge.js';
import { h } from '../../base/page/dom.js';
import { addFeature } from '../../office/page/api.js';
import { WATCH_OPEN } from '../core/channels.js';
import { back, own, run, ST, type WatchTab } from './state.js';

declare global {
  var PLM_WATCH: {
    open(tab?: WatchTab): Promise<void>;
    close(): void;
    state(): typeof ST;
    rt: typeof run;
  };
}

const open = async (tab?: WatchTab) => (await import('./window.js')).open(tab);

globalThis.PLM_WATCH = {
  open,
  close: () => void import('./window.js').then(({ close }) => close()),
  state: () => ST,
  rt: run,
};

/** Loads the rest of Print watch, but only if something is watched. */
async function boot(): Promise<void> {
  const answer = await attempt(back.state());
  if (answer.ok && !Object.values(answer.settings.targets).some((target) => target.on)) return;
  const { start } = await import('./start.js');
  await start();
}

addFeature({
  buttons: [
    {
      id: 'watchBtn',
      label: 'Print watch',
      title: 'Print watch: an alert when a print fails',
      open: () => open(),
    },
  ],
  create(office) {
    own.office = office;
    document
      .getElementById('watchBtn')
      ?.append(' ', h('span.dot#pwDot', { hidden: true, 'aria-hidden': 'true' }));
    on(WATCH_OPEN, ({ tab }) => void open(tab ?? 'printers'));
    // Wait a little: the office has more urgent things to do when it starts.
    setTimeout(() => void boot(), 4000);
    return { watch: { told: (uid) => ST.phoneItems.find((item) => item.uid === uid) } };
  },
});
