import { sysText } from '../../base/core/system_words.js';
import './watch.css';
import './signals.js';
import { h } from '../../base/page/dom.js';
import { draw, el } from '../../base/page/draw.js';
import { panels, tabs } from '../../base/page/kit/choose.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { historyTab } from './history.js';
import { introduction } from './introduction.js';
import { syncActive } from './loop.js';
import { printersTab } from './printers_tab.js';
import { settingsTab } from './settings.js';
import { closePicker, redraw, refresh, runs, show, ST, whenDrawn, type WatchTab } from './state.js';

const DAY = 86_400_000;

const eye = h('span.watch-sign', { 'aria-hidden': 'true' });
eye.innerHTML =
  '<svg viewBox="0 0 14 10" width="28" height="20" shape-rendering="crispEdges"><path fill="#1f2747" d="M4 0h6v1h2v1h1v1h1v4h-1v1h-1v1h-2v1H4V9H2V8H1V7H0V3h1V2h1V1h2z"/><path fill="#fffaf1" d="M4 2h6v1h2v1h1v2h-1v1h-2v1H4V7H2V6H1V4h1V3h2z"/><path fill="#2c8079" d="M5 2h4v1h1v4H9v1H5V7H4V3h1z"/><path fill="#1f2747" d="M6 4h2v2H6z"/></svg>';

const layer = dialog({
  id: 'pwBox',
  prefix: 'pw',
  title: 'Print watch',
  about: sysText`Your printer's camera is checked while it prints. If the print fails, you get an alert on this PC and on your phone.`,
  sign: eye,
  size: 'full',
  close: () => close(),
  body: null,
});
const body = layer.querySelector('.modal-body')!;

whenDrawn((live) => {
  const { settings, tab, history } = ST;
  if (!ST.open || (live && tab === 'settings')) return;
  if (!settings) return draw(body, el('p.message.shelf', { role: 'status' }, ST.msg));
  if (!settings.seen) return draw(body, introduction());
  const failing = runs().filter(([, { alert }]) => alert).length;
  const alerts = history.filter(({ kind, at }) => kind === 'alert' && Date.now() - at < DAY).length;
  draw(
    body,
    tabs<WatchTab>(
      'Print watch',
      [
        {
          id: 'printers',
          label: 'Printers',
          count: (tab !== 'printers' && failing) || undefined,
          look: 'bad',
        },
        { id: 'history', label: 'History', count: alerts || undefined, look: 'bad' },
        { id: 'settings', label: 'Settings' },
      ],
      tab,
      show,
      { id: 'pwTabs' },
    ),
    panels('pwTabs', tab, { printers: () => printersTab(close), history: historyTab, settings: settingsTab }),
  );
});

export async function open(tab?: WatchTab): Promise<void> {
  if (tab) ST.tab = tab;
  if (!(await refresh()) && !ST.settings) ST.msg = "Print watch couldn't be opened right now. Try again.";
  ST.open = true;
  layer.hidden = false;
  syncActive();
  redraw();
  // Alerts are at the top. Wait until each alert has scrolled its own tile into view, then scroll up.
  setTimeout(() => body.querySelectorAll('.shelf').forEach((shelf) => shelf.scrollTo(0, 0)));
}

export function close(): void {
  closePicker();
  ST.open = false;
  ST.typed = {};
  layer.hidden = true;
  // Alerts that the owner hasn't dismissed are shown in the office again.
  for (const [, { alert }] of runs()) if (alert) alert.hidden = false;
  redraw();
}
