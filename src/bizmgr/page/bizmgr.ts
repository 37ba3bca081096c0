import './bizmgr.css';
import { MANAGER } from '../../office/core/desks.js';
import { $, h } from '../../base/page/dom.js';
import type { OfficeApi } from '../../office/core/context.js';
import { HIRES } from '../../office/core/templates/index.js';
import { addFeature, type Neighbours } from '../../office/page/api.js';
import { planOf } from '../core/plan_item.js';
import { cardOf } from '../core/product_card.js';
import { Manager } from './manager.js';
import { planBody } from './plan_body.js';
import { cardNow, changeCard } from './cards.js';
import { productBody } from './product_body.js';
import { mark } from './marks.js';
import { run, usesAi, whyNot } from './run.js';
import { boot, comesAgain, leave, newType, sched } from './turning.js';

function create(office: OfficeApi): NonNullable<Neighbours['manager']> {
  const m = new Manager(office);
  const open = async () => (await import('./box.js')).openBox(m);
  const entry = h(
    'div.stack',
    { hidden: true },
    h('button.btn', { type: 'button', onclick: () => void open() }, 'Open Business Manager'),
    h('p.hint', "Today's plan, a new product, a video script, the weekly report."),
  );
  $('#costLine').after(entry);

  /** The Inbox shows which of the manager's jobs are running, so it's redrawn when these change. */
  let before = '';
  office.whenChanged('active', () => {
    const jobs = Object.values(office.A).flatMap(({ state, job, queue }) => [
      ...(state === 'working' && job ? [job] : []),
      ...queue,
    ]);
    const now = JSON.stringify(jobs.map(({ biz, bizFor }) => biz && [biz, bizFor]).filter(Boolean));
    leave(m);
    if (now === before) return;
    before = now;
    for (const item of office.S.inbox) if (cardOf(item)) changeCard(m, item.uid, {});
    office.changed('inbox');
  });

  let { type } = office.S.settings.biz;
  office.whenChanged('team', () => {
    const { biz } = office.S.settings;
    if (type === biz.type) return;
    type = biz.type;
    // Waits until the dialog with the business type has closed.
    queueMicrotask(() => void newType(m));
  });

  return {
    usesAi,
    whyNot: (id, job) => whyNot(m, id, job),
    failed: (job, why) => mark(m, job, { state: 'error', error: why.slice(0, 300) }),
    run: (id, job) => run(m, id, job),
    sched,
    boot: () => boot(m),
    comesAgain: (job) => comesAgain(m, job),
    role: (id) => (entry.hidden = id !== MANAGER || !m.isOn),
    open: () => void open(),
    lockCardHtml: () => lockCard(m),
    body(item) {
      const plan = planOf(item);
      const card = cardNow(m, item.uid);
      return plan ? planBody(m, item, plan) : card ? productBody(m, item, card) : null;
    },
  };
}

function lockCard(m: Manager): string {
  const points = [
    'A short plan in your Inbox every morning',
    'One click hands each job to the right teammate',
    'Nothing is posted, listed or sent without you',
  ];
  return h(
    'div.stack',
    h('strong', `${HIRES[MANAGER]?.agent[0] ?? 'Business Manager'} is free to turn on`),
    h(
      'ul.biz-points',
      points.map((point) => h('li', point)),
    ),
    h('p.hint', `Uses your own AI key, ${m.priceRange} a job.`),
    h('button.btn.primary', { type: 'button' }, 'Turn on Business Manager'),
  ).outerHTML;
}

addFeature({ create: (office) => ({ manager: create(office) }) });
