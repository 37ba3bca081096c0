import { MANAGER } from '../../office/core/desks.js';
import type { JobExtra } from '../../office/core/job.js';
import { runsByItself, oneOf } from '../../office/core/schedule.js';
import type { Schedule } from '../../office/core/state.js';
import { reportTime } from '../core/settings.js';
import type { Manager } from './manager.js';

/**
 * All synced computers use the same ids. Otherwise each of them would add its own schedule, and there would be
 * several plans a day.
 */
const UIDS = { plan: 'manager-plan', week: 'manager-week' };

const isOwn = ({ agent, biz }: Schedule): boolean => agent === MANAGER && (biz === 'plan' || biz === 'week');

function dropSchedules({ office: { S } }: Manager): void {
  S.schedules = S.schedules.filter((one) => !isOwn(one));
}

/**
 * Schedules the daily plan and the Monday report at the saved time. If that has passed today, they begin the next
 * time.
 */
export function makeSchedules(m: Manager): void {
  const { time } = m.settings;
  const before = m.office.S.schedules.filter(isOwn);
  const every = { agent: MANAGER, dow: '1', created: Date.now(), lastRun: 0 };
  /** Keeps what the owner has set in the Schedule tab. Otherwise a paused plan would run again and cost money. */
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

/** Returns false if the manager is still working. */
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

/**
 * Call this after the business type has changed. If the manager doesn't support the new type, this offers to turn it
 * off.
 */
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

/**
 * Removes the manager from the office if it's turned off. `disableHire` does nothing while the manager still has
 * work, so this is called each time an agent's work changes.
 */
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

/**
 * Called at start for a job that Pelmora's last closing interrupted. Returns whether the job will run again by
 * itself, which only a scheduled morning plan does.
 */
export function comesAgain(m: Manager, { biz }: JobExtra): boolean {
  if (biz !== 'plan' || !m.isOn) return false;
  // Makes the plan's schedule due again. If none is active, only the owner can start the plan again.
  const plans = m.office.S.schedules.filter((one) => isOwn(one) && one.biz === 'plan' && runsByItself(one));
  for (const plan of plans) {
    plan.lastRun = 0;
    // A schedule that was created after today's time would wait until tomorrow.
    plan.created = 0;
    delete plan.ranOn;
  }
  m.office.save();
  return plans.length > 0;
}

export function sched(schedule: Schedule): JobExtra | undefined {
  return isOwn(schedule) ? { biz: schedule.biz } : undefined;
}
