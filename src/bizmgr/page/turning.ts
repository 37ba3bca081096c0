import { MANAGER } from '../../office/core/desks.js';
import type { JobExtra } from '../../office/core/job.js';
import { runsByItself, oneOf } from '../../office/core/schedule.js';
import type { Schedule } from '../../office/core/state.js';
import { reportTime } from '../core/settings.js';
import type { Manager } from './manager.js';

/** The same on every synced computer: two of them must not each bring a plan. */
const UIDS = { plan: 'manager-plan', week: 'manager-week' };

const isOwn = ({ agent, biz }: Schedule): boolean => agent === MANAGER && (biz === 'plan' || biz === 'week');

function dropSchedules({ office: { S } }: Manager): void {
  S.schedules = S.schedules.filter((one) => !isOwn(one));
}

/** The daily plan and Monday's report, at the saved time. What has passed today doesn't come again. */
export function makeSchedules(m: Manager): void {
  const { time } = m.settings;
  const before = m.office.S.schedules.filter(isOwn);
  const every = { agent: MANAGER, dow: '1', created: Date.now(), lastRun: 0 };
  /** What the owner decided in the Schedule tab stays: a plan that waits there would run, and cost money, unasked. */
  const setThere = (kind: Schedule['biz']) => {
    const { paused, restored, host } = before.find(({ biz }) => biz === kind) ?? {};
    return { paused, restored, host };
  };
  dropSchedules(m);
  m.office.S.schedules.push(
    {
      ...every,
      ...setThere('plan'),
      uid: UIDS.plan,
      biz: 'plan',
      task: "Morning plan: new orders, low stock, what's trending and today's jobs",
      freq: 'daily',
      time,
    },
    {
      ...every,
      ...setThere('week'),
      uid: UIDS.week,
      biz: 'week',
      task: 'Weekly report: sales, profit per item, what to make more of',
      freq: 'weekly',
      time: reportTime(time),
    },
  );
  m.office.save();
  m.office.changed('schedules');
}

export function turnOn(m: Manager, time: string): boolean {
  if (!m.allowedHere) return false;
  Object.assign(m.settings, { on: true, time });
  m.office.enableHire(MANAGER, true);
  makeSchedules(m);
  m.office.changed('agents', 'team', 'inbox');
  return true;
}

export const STILL_BUSY = 'The Business Manager is busy. Turn it off when the current job is done.';

/** False while it has work. */
export function turnOff(m: Manager): boolean {
  const agent = m.office.A[MANAGER];
  if (agent && (agent.state === 'working' || agent.queue.length > 0)) return false;
  m.settings.on = false;
  dropSchedules(m);
  m.office.save();
  leave(m);
  m.office.changed('agents', 'team', 'schedules');
  return true;
}

/** The business is of another type now. Where its day can't be planned, the owner is asked whether it may go. */
export async function newType(m: Manager): Promise<void> {
  if (!m.settings.on) return;
  if (m.allowedHere) {
    m.office.enableHire(MANAGER, true);
    m.office.changed('agents', 'team', 'inbox');
    return;
  }
  const sure = await m.office.confirm({
    title: 'Turn off the Business Manager?',
    text:
      'It plans the day of 3D printing shops and online stores, so it has nothing to do in this office. What it has ' +
      'put in your Inbox stays.',
    yes: 'Turn it off',
    danger: false,
  });
  if (sure && !turnOff(m)) m.office.note(STILL_BUSY, true);
}

/** Once turned off it goes when it has brought its last work. */
export function leave({ settings, office }: Manager): void {
  if (!settings.on && office.IDS.includes(MANAGER)) office.disableHire(MANAGER);
}

export function boot(m: Manager): void {
  if (!m.isOn) return;
  m.office.enableHire(MANAGER);
  const { S } = m.office;
  for (const biz of ['plan', 'week'] as const)
    S.schedules = oneOf(UIDS[biz], S.schedules, (one) => isOwn(one) && one.biz === biz);
  m.office.save();
}

/** Pelmora was closed before the morning plan was there: it is due again. */
export function comesAgain(m: Manager, { biz }: JobExtra): boolean {
  if (biz !== 'plan' || !m.isOn) return false;
  // Without a schedule that runs, the owner had asked for it by hand, and it wouldn't come by itself.
  const plans = m.office.S.schedules.filter((one) => isOwn(one) && one.biz === 'plan' && runsByItself(one));
  for (const plan of plans) {
    plan.lastRun = 0;
    // One that was turned on after its time would only come tomorrow.
    plan.created = 0;
    delete plan.ranOn;
  }
  m.office.save();
  return plans.length > 0;
}

export function sched(schedule: Schedule): JobExtra | undefined {
  return isOwn(schedule) ? { biz: schedule.biz } : undefined;
}
