import { CHIEF, MANAGER } from '../../office/core/desks.js';
import { calls } from '../../base/page/bridge.js';
import { fields } from '../../base/core/read.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { AgentJob, ManagerWork, RunningJob } from '../../office/core/job.js';
import { newItem } from '../../office/core/deliver.js';
import { PROV, provName } from '../../office/core/providers.js';
import type { InboxItem } from '../../office/core/state.js';
import { HIRES, typeOf } from '../../office/core/templates/index.js';
import { neighbours } from '../../office/page/api.js';
import { LOOKUP_USD } from '../../research/core/price.js';
import type { ManagerCalls } from '../core/channels.js';
import {
  capLeft,
  estimate,
  helperAgent,
  isTask,
  money as priceText,
  TYPES,
  typesFor,
  useJob,
  type Estimate,
  type TypeKey,
} from '../core/jobs.js';
import { doneSince, settingsOf, type Done, type ManagerSettings } from '../core/settings.js';

export const back = calls<ManagerCalls>('bizmgr');

/** What all parts of the Business Manager ask: who is there, what it may do and what that costs. */
export class Manager {
  constructor(readonly office: OfficeApi) {}

  get settings(): ManagerSettings {
    return settingsOf(this.office.S);
  }

  get allowedHere(): boolean {
    return HIRES[MANAGER]?.templates?.includes(typeOf(this.office.S.settings.biz)) === true;
  }

  get isOn(): boolean {
    return this.settings.on && this.allowedHere;
  }

  get prints(): boolean {
    return this.office.S.settings.biz.type === 'printing3d';
  }

  /** Who answers for one of HELPERS. */
  helper(key: string): string | undefined {
    return helperAgent(this.office.S.team, this.office.IDS, key);
  }

  get writer(): string {
    return this.helper('listing') ?? MANAGER;
  }

  nameOf(id: string): string {
    return this.office.S.team[id]?.name || 'An agent';
  }

  /** Live Research can look something up now, and the Team tab lets that agent. */
  looksUp(agent: string): boolean {
    const { research } = neighbours;
    return research?.available() === true && research.isOn(agent);
  }

  private payerOf(type: TypeKey | 'plan'): string {
    const does: Record<typeof type, string> = {
      plan: MANAGER,
      order_file: MANAGER,
      ask_agent: CHIEF,
      listing: this.writer,
      new_product: this.writer,
      marketing: this.helper('social') ?? this.writer,
      make_more: this.helper('production') ?? CHIEF,
      research: this.helper('research') ?? CHIEF,
    };
    return does[type];
  }

  /** `task`: what a teammate is asked, when that is known. The Assign tab says the same price for it. */
  estimateFor(type: TypeKey | 'plan', agent = this.payerOf(type), task = ''): Estimate {
    const { office } = this;
    const looksUp = this.looksUp(agent);
    const provider = office.provOf(agent);
    const wants = () => neighbours.research?.wants(agent, { task, files: [] }) === true;
    const looks = looksUp && (type === 'plan' || type === 'research' || wants());
    // Live Research takes the place of the AI's own search, which reads whole pages.
    const searches = type !== 'plan' && !looks && office.S.team[agent]?.web && PROV[provider].web !== null;
    const asked = [looks ? 'market' : '', searches ? 'webtask' : 'task'];
    return estimate(type === 'plan' || isTask(type) ? asked : TYPES[type].steps, {
      cost: (inTok, outTok, searches) => office.cost(inTok, outTok, searches, provider),
      rsOn: looksUp,
      rsCost: LOOKUP_USD,
    });
  }

  /** What its jobs cost at this office, from the cheapest to the dearest that cost anything. */
  get priceRange(): string {
    const all = typesFor(this.office.S.settings.biz.type)
      .map((type) => this.estimateFor(type))
      .filter(({ hi }) => hi > 0);
    return priceText(
      Math.min(...all.map(({ lo }) => lo)),
      Math.max(...all.map(({ hi }) => hi)),
      all.length > 0,
    );
  }

  get capText(): string {
    const { cap, left } = capLeft(this.settings);
    return `${left} of ${cap} ${cap === 1 ? 'job' : 'jobs'} left today`;
  }

  /** Counts one job of today; without one left it says so. */
  takeJob(say = (why: string) => this.office.note(why, true)): boolean {
    const { settings } = this;
    if (useJob(settings)) return true;
    say(
      `Today's limit of ${settings.cap} Business Manager jobs is used up. It resets tomorrow, or raise it in Business Manager → Settings.`,
    );
    return false;
  }

  /** Empty, or why this agent can't do such work now. */
  whyNot(id: string, work: TypeKey | 'plan'): string {
    const { office } = this;
    const provider = office.provOf(id);
    return office.KS[provider]
      ? office.overBudget(id, this.estimateFor(work, id).lo)
      : `Add your ${provName(provider)} key in Settings first.`;
  }

  item(id: string): InboxItem | undefined {
    return this.office.S.inbox.find((one) => one.uid === id);
  }

  /** A result for the Inbox. */
  result(id: string, task: string, more: Partial<InboxItem>): InboxItem {
    return newItem(id, { task: task.slice(0, 300), files: [] }, Date.now(), {
      status: 'new',
      cost: 0,
      ...more,
    });
  }

  /** An agent works on such a job, or has it in the queue. */
  underWay(is: (work: ManagerWork, kind: string) => boolean): boolean {
    const mine = (job: AgentJob | null) => job?.biz !== undefined && is(fields(job.bizFor), job.biz);
    return Object.values(this.office.A).some(
      ({ state, job, queue }) => (state === 'working' && mine(job)) || queue.some(mine),
    );
  }

  /** What was done in the last days, without what failed in the end. */
  doneSince(days: number): Done[] {
    const failed = new Set(this.office.S.inbox.filter(({ error }) => error).map(({ task }) => task));
    return doneSince(this.settings, days).filter(({ task }) => !task || !failed.has(task));
  }

  /** Saved work has changed. */
  changed(): void {
    this.office.save();
    this.office.changed('inbox');
  }
}

/** Working now shows what is going on. */
export const telling = (m: Manager, job: RunningJob) => (line: string) => {
  job.status = line;
  m.office.changed('active');
};
