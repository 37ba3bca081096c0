import type { Attachment } from '../../ai/core/request.js';
import type { ProviderId } from '../../ai/core/providers.js';
import type { Result } from '../../base/core/result.js';
import type { AgentJob, AgentRuntime, JobExtra } from './job.js';
import type { InboxItem, OfficeState, TeamEntry } from './state.js';
import type { Work } from './work.js';

/** A part of the office's data. `changed('inbox')` redraws every screen that subscribed to it with `whenChanged`. */
export type Topic =
  'inbox' | 'active' | 'meter' | 'team' | 'agents' | 'schedules' | 'brand' | 'files' | 'keys';

/**
 * The API that each feature receives in `create(office)`, once, when the page starts. It holds only what needs
 * the running office, so it doesn't grow with each feature: a function of the office's data belongs in
 * office/core and takes `office.S`, a general page helper belongs in base/page, and features call each other
 * through `neighbours`. A feature declares the parts it uses: `create: (office: OfficeData & Spending) => ...`.
 */
export interface OfficeApi extends OfficeData, Spending, AgentWork, OfficeScreen {}

export interface OfficeData {
  /** The office itself, not a copy: change it in place and call save(). */
  readonly S: OfficeState;
  /** Which services have a saved API key, as of the last `refreshKeys()`. */
  readonly KS: Partial<Record<string, boolean>>;
  /** Ids of the agents who are in the office now: the 16 desks, then each hire in the order they joined. */
  readonly IDS: readonly string[];
  /** What each of these agents is doing, and where they are on the map. */
  readonly A: Readonly<Record<string, AgentRuntime>>;
  save(): void;
  /** Redraws every screen that shows one of these topics. */
  changed(...topics: Topic[]): void;
  /** Calls `redraw` at every `changed(topic)`. */
  whenChanged(topic: Topic, redraw: () => void): void;
  refreshKeys(): Promise<Partial<Record<string, boolean>>>;
}

/**
 * The owner's money. Ask `overBudget` before any paid request, and report the real cost with `countSpend`
 * afterwards.
 */
export interface Spending {
  provOf(id: string): ProviderId;
  /** US dollars for one call at the rates of Settings. */
  cost(inTok: number, outTok: number, searches?: number, provider?: string): number;
  rollMonth(): void;
  budgetLeft(id: string): number;
  /**
   * Returns why an agent may not spend this many US dollars now, or '' if they may. Pass the expected cost of
   * the whole job, web look-ups included. Otherwise the look-ups would be paid for and the answer then refused.
   */
  overBudget(id: string, dollars: number): string;
  /** Adds what an agent's work cost to the month, saves and redraws the meter. */
  countSpend(id: string, dollars: number, inTok?: number, outTok?: number): void;
  /**
   * Reserves US dollars for a request that a service may charge for. Call the returned function once the real
   * cost is counted. If the page closes before that, the next start counts the reserved amount. `jobId` is the
   * job that the request belongs to.
   */
  mayBill(id: string, dollars: number, jobId?: string): () => void;
}

/** Giving jobs to agents, and putting their results into the Inbox. */
export interface AgentWork {
  /**
   * Registers work that isn't an agent's job, such as a 3D Studio run. Until the returned function is called,
   * "Working now" lists the work, closing and restarting ask the owner first, and sync waits.
   */
  atWork(work: Work): () => void;
  /** Returns the agent's instructions for the AI. They are written in prompt.ts. */
  systemPrompt(agent: TeamEntry): string;
  assign(id: string, task: string, files?: Attachment[], extra?: JobExtra): 'gone' | 'queued' | 'started';
  /** Returns why an agent can't do this job now, or '' if they can. */
  whyNotWork(id: string, task: string, files: readonly Attachment[], extra?: JobExtra): string;
  /**
   * Sends the owner's message about a result to the agent, who answers it or redoes the work. `watch` shows a
   * 3D rebuild live. `asked` is when the owner sent the message, if it arrived late, as from a phone.
   */
  sendBack(
    item: InboxItem,
    feedback: string,
    watch: boolean,
    extra?: Pick<JobExtra, 'asked'>,
  ): Promise<Result<{ queued: boolean; by: string }>>;
  nextInQueue(agent: AgentRuntime): void;
  /** Ends a job as failed: `sentence` goes into the Inbox, and the agent can take the next job. */
  fail(agent: AgentRuntime, job: AgentJob, sentence: string): void;
  /** Ends a job whose result is already in the Inbox. On the map, the agent walks to the Master Office with it. */
  walkOver(id: string): void;
  trimInbox(): Promise<void>;
  /** Puts a new result on top of the Inbox, saves, and notifies the owner. */
  arrive(item: InboxItem): void;
  /** Shows a desktop notification for a new result, unless the owner is looking at the office. */
  notifyDone(item: InboxItem): void;
  /** The agent who gets 3D work. */
  designerId(): string;
  enableHire(id: string, walkIn?: boolean): boolean;
  disableHire(id: string): boolean;
}

interface OfficeScreen {
  note(message: string, isError?: boolean): void;
  showTab(tab: 'assign' | 'inbox' | 'schedule' | 'team'): void;
  showResult(uid: string): void;
  confirm(question: { title: string; text: string; yes: string; danger?: boolean }): Promise<boolean>;
  openView(item: InboxItem): void;
  openSettings(options?: { section?: 'research' | 'meshy' }): Promise<void>;
  /** Counts an event, if the owner shares usage counts. Pass fixed names only, never the owner's text. */
  track(event: string): void;
  pic(id: string): string;
  /**
   * Makes a 240 x 240 JPEG data URL from a base64 picture. Returns null if the picture can't be read. `fit`
   * shows the whole picture instead of stretching it to a square.
   */
  thumbOf(data: string, mime?: string, fit?: boolean): Promise<string | null>;
}
