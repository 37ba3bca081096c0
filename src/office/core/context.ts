import type { Attachment } from '../../ai/core/request.js';
import type { ProviderId } from '../../ai/core/providers.js';
import type { Result } from '../../base/core/result.js';
import type { AgentJob, AgentRuntime, JobExtra } from './job.js';
import type { InboxItem, OfficeState, TeamEntry } from './state.js';
import type { Work } from './work.js';

/** Parts of the office that redraw themselves when told what changed. */
export type Topic =
  'inbox' | 'active' | 'meter' | 'team' | 'agents' | 'schedules' | 'brand' | 'files' | 'keys';

/**
 * What the office hands a feature's `create(office)`, once, at page start: only what the running office alone can do.
 * It doesn't grow with each feature. What follows from the office's data is a function in office/core that gets
 * `office.S`, what the page can do for anybody is in base/page, and what one feature does for another stands in
 * `neighbours`. A feature asks for the parts that it needs: `create: (office: OfficeData & Spending) => ...`.
 */
export interface OfficeApi extends OfficeData, Spending, AgentWork, OfficeScreen {}

export interface OfficeData {
  /** The office itself, not a copy: change it in place and call save(). */
  readonly S: OfficeState;
  /** Which keys are saved, as last read. */
  readonly KS: Partial<Record<string, boolean>>;
  /** The agents in the office, in desk order, and everyone's record on screen. */
  readonly IDS: readonly string[];
  readonly A: Readonly<Record<string, AgentRuntime>>;
  save(): void;
  /** Redraws what shows these. */
  changed(...topics: Topic[]): void;
  /** Runs at every such change. */
  whenChanged(topic: Topic, redraw: () => void): void;
  refreshKeys(): Promise<Partial<Record<string, boolean>>>;
}

/** The owner's money: asked before anything that costs, told afterwards. */
export interface Spending {
  provOf(id: string): ProviderId;
  /** US dollars for one call at the rates of Settings. */
  cost(inTok: number, outTok: number, searches?: number, provider?: string): number;
  rollMonth(): void;
  budgetLeft(id: string): number;
  /**
   * Empty, or why an agent may not spend that many US dollars now: what all of the work is expected to cost, its look-ups
   * too, or they would be paid for and the answer refused.
   */
  overBudget(id: string, dollars: number): string;
  /** Adds what an agent's work cost to the month, saves and redraws the meter. */
  countSpend(id: string, dollars: number, inTok?: number, outTok?: number): void;
  /**
   * Notes what a service may bill from now on, for which job: should the page end before the price is known, the next
   * start counts it. The result ends it.
   */
  mayBill(id: string, dollars: number, jobId?: string): () => void;
}

/** Agents, their jobs, and what they bring to the Inbox. */
export interface AgentWork {
  /**
   * Enters what a feature does beside the agents' tasks in the one list of what is under way: Working now shows it,
   * closing and restarting ask about it, and sync waits for it. The result ends it.
   */
  atWork(work: Work): () => void;
  systemPrompt(agent: TeamEntry): string;
  assign(id: string, task: string, files?: Attachment[], extra?: JobExtra): 'gone' | 'queued' | 'started';
  /** Empty, or why an agent can't do such a job now. */
  whyNotWork(id: string, task: string, files: readonly Attachment[], extra?: JobExtra): string;
  /**
   * The agent answers the owner's message about a result, or does it again; `watch` shows a rebuild live. `asked`: when
   * they sent it, if that was earlier.
   */
  sendBack(
    item: InboxItem,
    feedback: string,
    watch: boolean,
    extra?: Pick<JobExtra, 'asked'>,
  ): Promise<Result<{ queued: boolean; by: string }>>;
  nextInQueue(agent: AgentRuntime): void;
  /** Ends a job as a failure in the Inbox; the agent is free again. */
  fail(agent: AgentRuntime, job: AgentJob, sentence: string): void;
  /** Ends a job whose work is in the Inbox: the agent takes it to the Master Office. */
  walkOver(id: string): void;
  trimInbox(): Promise<void>;
  /** Puts a new result on top of the Inbox, saves, and tells the owner. */
  arrive(item: InboxItem): void;
  /** A desktop notice for a new result, unless the owner is looking. */
  notifyDone(item: InboxItem): void;
  /** Who 3D work goes to. */
  designerId(): string;
  enableHire(id: string, walkIn?: boolean): boolean;
  disableHire(id: string): boolean;
}

interface OfficeScreen {
  note(message: string, isError?: boolean): void;
  showTab(tab: 'assign' | 'inbox' | 'schedule' | 'team'): void;
  /** Shows the Inbox with this result on screen. */
  showResult(uid: string): void;
  confirm(question: { title: string; text: string; yes: string; danger?: boolean }): Promise<boolean>;
  openView(item: InboxItem): void;
  openSettings(options?: { section?: 'research' | 'meshy' }): Promise<void>;
  /** Sends a fixed event name, only while the owner shares usage counts. */
  track(event: string): void;
  pic(id: string): string;
  /** A 240 x 240 JPEG data URL of a picture in base64, or null when it can't be read. */
  thumbOf(data: string, mime?: string, fit?: boolean): Promise<string | null>;
}
