import './kwresearch.css';
import { calls } from '../../base/page/bridge.js';
import { h } from '../../base/page/dom.js';
import { draw, el } from '../../base/page/draw.js';
import { button, say } from '../../base/page/kit/controls.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { steps } from '../../base/page/kit/places.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { ResearchCalls } from '../../research/core/channels.js';
import { rule } from '../core/kwrules.js';
import { listingStep, write } from './listing_step.js';
import { numbersStep, readNumbers } from './numbers_step.js';
import { productStep, readProduct } from './product_step.js';
import { check, resultsStep } from './results_step.js';
import { loadState, saveState, own, ST, STEPS, type Step } from './state.js';

const CONTENT = { product: productStep, numbers: numbersStep, results: resultsStep, listing: listingStep };

const line = h('p.message', { role: 'status' });
const backButton = button('Back', () => goBack());
const closeButton = onEscape(button('Close', () => closeOrStop()));
const nextButton = button('Next', () => next(), 'primary');
const way = h('div.kw-way');
const layer = dialog({
  id: 'kwBox',
  title: 'Keyword and price research',
  size: 'full',
  body: null,
  foot: [line, backButton, closeButton, nextButton],
});
layer.querySelector('.modal-head')!.append(way);
const body = layer.querySelector('.modal-body')!;
loadState();
layer.addEventListener('input', saveState);

/** The steps for the chosen marketplace. Only Etsy has search numbers to copy. */
const stepsHere = (): Step[] =>
  (Object.keys(STEPS) as Step[]).filter((step) => step !== 'numbers' || rule(ST.place).insights);

/** Whether the current listing is written. False if the last attempt failed and only an earlier listing exists. */
const isWritten = (): boolean => ST.listing !== null && !ST.failed;

function nextWords(): string {
  switch (ST.step) {
    case 'product':
      return rule(ST.place).insights ? "Next: Etsy's numbers" : 'Next: check the market';
    case 'numbers':
      return 'See results';
    case 'results':
      return 'Write my listing';
    case 'listing':
      return isWritten() ? 'Done' : 'Write my listing';
  }
}

function redraw(): void {
  saveState();
  const all = stepsHere();
  const now = all.indexOf(ST.step);
  draw(
    way,
    steps(
      'Steps',
      all.map((step, i) => ({ label: STEPS[step], state: i < now ? 'done' : i === now ? 'now' : 'later' })),
    ),
  );
  draw(body, el('div.kw-step', { key: ST.step }, CONTENT[ST.step]()));
  const busy = ST.busy !== '';
  backButton.hidden = ST.step === 'product';
  backButton.disabled = nextButton.disabled = busy;
  nextButton.textContent = nextWords();
  closeButton.textContent = busy ? 'Stop' : 'Close';
  // Escape mustn't stop a request that is being paid for.
  onEscape(closeButton, !busy);
}

function show(step: Step): void {
  ST.step = step;
  say(line);
  redraw();
  body.scrollTop = 0;
  if (step === 'results') void check();
  if (step === 'listing') void write();
}

function next(): void {
  if (ST.busy) return;
  const after = stepsHere()[stepsHere().indexOf(ST.step) + 1];
  if (ST.step === 'product' && !readProduct()) return;
  if (ST.step === 'numbers' && !readNumbers()) return;
  if (after) show(after);
  else if (isWritten()) own.close();
  else void write();
}

function goBack(): void {
  const before = stepsHere()[stepsHere().indexOf(ST.step) - 1];
  if (before && !ST.busy) show(before);
}

function stop(): void {
  const stopped =
    ST.busy === 'market' ? calls<ResearchCalls>('research').stop(ST.jobId) : plm.ai.stop(ST.jobId);
  void Promise.resolve(stopped).catch(() => {});
}

const closeOrStop = (): void => (ST.busy ? stop() : own.close());

export function open(office: OfficeApi): void {
  Object.assign(own, {
    office,
    redraw,
    say: (text = '', look: '' | 'good' | 'bad' = '') => say(line, text, look),
    close: () => (layer.hidden = true),
    stop,
  });
  if (ST.step === 'listing' && !ST.listing && !ST.busy) ST.step = 'results';
  layer.hidden = false;
  redraw();
  if (ST.step === 'results') void check();
  if (ST.step === 'product') setTimeout(() => document.getElementById('kwProduct')?.focus(), 30);
}
