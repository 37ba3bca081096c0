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

/** What all parts of the Business Manager share: the team, the limits and the prices. */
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

  /** The id of the agent for a key of HELPERS. */
  helper(key: string): string | undefined {
    return helperAgent(this.office.S.team, this.office.IDS, key);
  }

  get writer(): string {
    return this.helper('listing') ?? MANAGER;
  }

  nameOf(id: string): string {
    return this.office.S.team[id]?.name || 'An agent';
  }

  /** Whether Live Research is available, and turned on for this agent in the Team tab. */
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

  /** `task` is the text of a teammate's task, if it's known. The price is then the same as in the Assign tab. */
  estimateFor(type: TypeKey | 'plan', agent = this.payerOf(type), task = ''): Estimate {
    const { office } = this;
    const looksUp = this.looksUp(agent);
    const provider = office.provOf(agent);
    const wants = () => neighbours.research?.wants(agent, { task, files: [] }) === true;
    const looks = looksUp && (type === 'plan' || type === 'research' || wants());
    // Live Research replaces the AI's own web search, which costs more because it reads whole pages.
    const searches = type !== 'plan' && !looks && office.S.team[agent]?.web && PROV[provider].web !== null;
    const asked = [looks ? 'market' : '', searches ? 'webtask' : 'task'];
    return estimate(type === 'plan' || isTask(type) ? asked : TYPES[type].steps, {
      cost: (inTok, outTok, searches) => office.cost(inTok, outTok, searches, provider),
      rsOn: looksUp,
      rsCost: LOOKUP_USD,
    });
  }

  /** The price range of the jobs in this office, free ones excluded. */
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

  /** Counts a job. If today's limit is used up, this tells the owner and returns false. */
  takeJob(say = (why: string) => this.office.note(why, true)): boolean {
    const { settings } = this;
    if (useJob(settings)) return true;
    say(
      `Today's limit of ${settings.cap} Business Manager jobs is used up. It resets tomorrow, or raise it in Business Manager → Settings.`,
    );
    return false;
  }

  /** Returns why this agent can't do such work now, or an empty string if it can. */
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

  /** Whether an agent is working on a matching job, or has one in its queue. */
  underWay(matches: (work: ManagerWork, kind: string) => boolean): boolean {
    const mine = (job: AgentJob | null) => job?.biz !== undefined && matches(fields(job.bizFor), job.biz);
    return Object.values(this.office.A).some(
      ({ state, job, queue }) => (state === 'working' && mine(job)) || queue.some(mine),
    );
  }

  /** The jobs of the last `days` days, without tasks that failed later. */
  doneSince(days: number): Done[] {
    const failed = new Set(this.office.S.inbox.filter(({ error }) => error).map(({ task }) => task));
    return doneSince(this.settings, days).filter(({ task }) => !task || !failed.has(task));
  }

  /** Call this after changing an Inbox item or the settings. */
  changed(): void {
    this.office.save();
    this.office.changed('inbox');
  }
}

/** Returns a function that shows a job's progress in "Working now". */
export const telling = (m: Manager, job: RunningJob) => (line: string) => {
  job.status = line;
  m.office.changed('active');
};
