import './signals.css';
import { h } from '../../base/page/dom.js';
import { draw, el } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { PAUSE_WORDS } from '../core/spend.js';
import { WORDS } from '../core/verdict.js';
import { isEarlier, looked, redraw, runs, ST, targets, watched, whenDrawn } from './state.js';

/** What the office shows while the window of Print watch is closed: two banners, and a dot on its button. */

const alertBanner = h('div.watch-banner.on-night#pwBanner', { role: 'alert' });
const pauseBanner = h('div.watch-banner#pwPause', { role: 'status' });
document.body.append(pauseBanner, alertBanner);

function showAlert(): void {
  const [newest] = runs()
    .flatMap(([id, { alert }]) => (alert && !alert.hidden ? [{ id, alert }] : []))
    .sort((a, b) => b.alert.at - a.alert.at);
  // If the window of Print watch is open, the printer's tile shows the alert.
  if (!newest || ST.open) return draw(alertBanner);
  const { id, alert } = newest;
  const name = targets().find((target) => target.id === id)?.name ?? 'Printer';
  const which = isEarlier(id, alert) ? 'an earlier' : 'your';
  draw(
    alertBanner,
    el('i.sign', { 'aria-hidden': 'true' }, '!'),
    el(
      'div.grow',
      { key: id },
      el('b', `${name}: ${which} print may have failed`),
      el(
        'p',
        `${WORDS[alert.verdict.reason]}. ${alert.stopped ? 'Pelmora stopped the print.' : 'Check the printer.'}`,
      ),
    ),
    press('Show me', () => PLM_WATCH.open('printers'), 'paper'),
    press(
      'Hide',
      () => {
        alert.hidden = true;
        looked(id);
        redraw();
      },
      'quiet',
    ),
  );
}

function showPause(): void {
  const { paused, settings, open: isOpen } = ST;
  if (!paused || paused.hidden || isOpen) return draw(pauseBanner);
  // Show this below the alert, which may stay for hours. The owner has to see both, because the AI checks are paused.
  const { offsetTop, offsetHeight } = alertBanner;
  pauseBanner.style.top = offsetHeight ? `${offsetTop + offsetHeight + 8}px` : '';
  const { why } = paused;
  draw(
    pauseBanner,
    el('i.sign', { 'aria-hidden': 'true' }, '‖'),
    el(
      'div.grow',
      el('b', PAUSE_WORDS[why].title),
      el('p', PAUSE_WORDS[why].body(settings?.cap, settings?.perDay)),
    ),
    why === 'office'
      ? press('Open Settings', () => PLM_AI.settings())
      : press('Raise the limit', () => PLM_WATCH.open('settings')),
    press(
      'Hide',
      () => {
        paused.hidden = true;
        redraw();
      },
      'quiet',
    ),
  );
}

function showDot(): void {
  const button = document.getElementById('watchBtn');
  const dot = document.getElementById('pwDot');
  if (!button || !dot) return;
  const count = ST.settings ? watched().length : 0;
  const bad = runs().some(([, { alert }]) => alert);
  dot.hidden = !count && !bad;
  dot.classList.toggle('bad', bad);
  button.title = bad
    ? 'Print watch: a print may have failed'
    : count
      ? `Print watch: watching ${count} ${count === 1 ? 'printer' : 'printers'}`
      : 'Print watch: an alert when a print fails';
}

whenDrawn(() => {
  showAlert();
  showPause();
  showDot();
});
