import './setup.css';
import { fill, h } from '../../../base/page/dom.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { PROVIDERS } from '../../../ai/core/providers.js';
import { office, provide } from '../actions.js';
import { filledIn } from '../business/fields.js';
import { track } from '../frame/notices.js';
import { savedKeys, refreshKeys } from '../state/keys.js';
import { S, save } from '../state/office.js';
import { businessStep, chosenType, openBusinessStep, shareBox } from './business_step.js';
import { connectStep, openConnectStep, showProvider, check } from './connect_step.js';
import { drawExamples, examplesStep } from './examples_step.js';
import { drawFirst, firstStep } from './first_step.js';
import { askAboutFirst } from './starter.js';
import type { Step, Ways } from './step.js';
import { handOut } from './tasks.js';
import { saveChoices } from './wizard_save.js';

const NAMES = ['Your business', 'See your team', 'Connect AI', 'Start'];
const steps: Step[] = [businessStep, examplesStep, connectStep, firstStep];

const names = h('ol.setup-names');
const foot = h('div.setup-foot');
const box = dialog({ id: 'setupBox', title: '', size: 'wide', body: steps.map((step) => step.body), foot });
const title = box.querySelector('h2')!;
const body = box.querySelector('.modal-body')!;
title.before(names);

box.addEventListener('keydown', (event) => {
  const at = event.target;
  // Sync's field on the first step has its own button, so Enter must not go to the next step there.
  if (event.key !== 'Enter' || !(at instanceof HTMLInputElement) || at.closest('#wzSync')) return;
  event.preventDefault();
  foot.querySelector<HTMLElement>('.primary')?.click();
});

let closed: (() => void) | null = null;

async function openSetup(): Promise<void> {
  await refreshKeys().catch(() => savedKeys);
  openBusinessStep();
  openConnectStep(PROVIDERS.find((id) => savedKeys[id]));
  // Show the dialog first, because showStep() focuses a field, and a hidden field can't get the focus.
  box.hidden = false;
  showStep(1);
  return new Promise((resolve) => (closed = resolve));
}

function close(): void {
  check.stop();
  box.hidden = true;
  closed?.();
  closed = null;
}

function showStep(n: number): void {
  steps.forEach((step, i) => (step.body.hidden = i !== n - 1));
  const step = steps[n - 1]!;
  fill(title, step.title);
  fill(foot, step.foot(ways));
  fill(
    names,
    NAMES.map((name, i) =>
      h('li', { class: i < n - 1 ? 'done' : '', 'aria-current': i === n - 1 ? 'step' : null }, name),
    ),
  );
  if (n === 2) drawExamples();
  if (n === 3) showProvider();
  if (n === 4) drawFirst();
  body.scrollTop = 0;
  const first = step.body.querySelector<HTMLElement>('input:checked') ?? step.body.querySelector('input');
  (first ?? foot.querySelector<HTMLElement>('.primary'))?.focus({ preventScroll: true });
}

const ways: Ways = {
  go: showStep,

  leaveBusiness() {
    S.settings.share = shareBox.checked;
    save();
    track(`setup:biz:${chosenType()}`);
    showStep(2);
  },

  connected() {
    void connected();
  },

  later() {
    void runAlone(async () => {
      await saveChoices(false);
      track('setup:later');
      close();
      if (PROVIDERS.some((id) => savedKeys[id])) return;
      office.note(
        "No AI key yet, so your agents can't work. Click Settings when you're ready to connect one.",
        true,
      );
    });
  },

  finish(start) {
    void runAlone(() => finish(start));
  },
};

let isRunning = false;

/** Runs one action at a time. A second click on "Start my team" must not hand out the tasks twice. */
async function runAlone(work: () => Promise<void>): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  foot.inert = true;
  try {
    await work();
  } finally {
    isRunning = false;
    foot.inert = false;
  }
}

/**
 * Saves the key before the last step. Some services show a key only once, and an owner who closed Pelmora on
 * the last step would have to get a new one.
 */
async function connected(): Promise<void> {
  let failed = '';
  await runAlone(async () => {
    failed = await saveChoices(true);
  });
  showStep(4);
  firstStep.say(failed);
}

async function finish(start: boolean): Promise<void> {
  firstStep.say('');
  const failed = await saveChoices(true);
  if (failed) {
    firstStep.say(failed);
    return;
  }
  S.settings.setupDone = true;
  save();
  track('setup:done');
  if (start) {
    box.hidden = true;
    await askAboutFirst();
  }
  close();
  S.starterDone = true;
  save();
  if (start) {
    const n = handOut();
    track('starter');
    office.showTab('assign');
    office.working(
      'team',
      `Your team is on it: ${n} starter pieces are being made. Watch them work, then they'll walk each one to your desk.`,
    );
  }
  if (filledIn(S.settings.biz)) return;
  office.toast(
    'One more thing: tell your agents about your business',
    [
      { label: 'Tell them now', go: 'about' },
      { label: 'Later', go: 'close' },
    ],
    'Two minutes here, or one click to fill it in from your website, makes every draft sound like you.',
  );
}

provide({ openSetup });
