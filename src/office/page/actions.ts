import type { Attachment } from '../../ai/core/request.js';
import type { Result } from '../../base/core/result.js';
import type { ProviderId } from '../../ai/core/providers.js';
import type { AgentJob, AgentRuntime, JobExtra } from '../core/job.js';
import type { InboxItem } from '../core/state.js';

/** `by` is the name of the agent who does the work. */
export type SentBack = Result<{ queued: boolean; by: string }>;
export type ToastWay = 'about' | 'schedule' | 'close';

/**
 * Actions that one part of the office calls in another. The file that owns an action passes it to provide()
 * once; everybody else calls `office.assign(...)`. Direct imports between the screens would form cycles.
 */
export interface OfficeActions {
  /** Shows a message in the line under the Send button. */
  note(message: string, isError?: boolean): void;
  /**
   * Like note(), for what an agent (or the whole 'team') is doing now. The message disappears when the work is
   * done.
   */
  working(who: string, message: string): void;
  /** Keeps this warning in the message line while changes can't be saved to disk. Pass '' once they are saved. */
  unsaved(warning: string): void;
  showTab(tab: 'assign' | 'inbox' | 'schedule' | 'team'): void;
  showResult(uid: string): void;
  /**
   * Opens the Assign tab, chooses this agent and puts the cursor in the task box. `task` fills the box. `extra`
   * has the options with which that task was started before.
   */
  chooseAgent(id: string | null, task?: string, extra?: JobExtra): void;
  confirm(question: { title: string; text: string; yes: string; danger?: boolean }): Promise<boolean>;
  toast(message: string, buttons: { label: string; go: ToastWay }[], hint?: string): void;

  assign(id: string, task: string, files?: Attachment[], extra?: JobExtra): 'gone' | 'queued' | 'started';
  /** Whether files are attached on the Assign tab that haven't been sent yet. */
  filesWaiting(): boolean;
  /** Asks this agent's current job to stop. The agent is free when the job has ended. */
  stopJob(id: string): void;
  /** The job behind a recent result, with its attachments. It is kept in memory only, so a restart forgets it. */
  keptJob(uid: string): AgentJob | undefined;
  make3d(item: InboxItem): void | Promise<void>;
  /** Returns why an agent can't do this job now, or '' if they can. */
  whyNotWork(id: string, task: string, files: readonly Attachment[], extra?: JobExtra): string;
  /** Sends the owner's message about a result to the agent, who answers it or redoes the work. */
  sendBack(item: InboxItem, feedback: string, watch: boolean, extra?: JobExtra): Promise<SentBack>;
  /** Starts the agent's next queued job if they are idle. */
  nextInQueue(agent: AgentRuntime): void;

  openView(item: InboxItem, focusChat?: boolean): void;
  /** Tells the result view that a follow-up was answered, in case it shows this conversation. */
  newAnswer(uid: string): void;
  /** Resolves once Settings is on screen. */
  openSettings(options?: {
    section?: 'research' | 'meshy';
    /** The AI provider whose key is missing. Settings opens at its tab. */
    provider?: ProviderId;
    /** Tells the owner why Settings opened by itself. */
    hint?: string;
  }): Promise<void>;
  /** Opens the first-run setup and resolves when it closes. */
  openSetup(): Promise<void>;
  openStarter(): void;
  /** Opens "About your business" and resolves when it closes. */
  openAbout(options?: { firstRun?: boolean }): Promise<void>;
  openAgent(id: string): void;
  openReportAi(item: InboxItem): void;
  /** Called when a new result is on top of the Inbox: notifies phones and adds one to the unread badge. */
  freshResult(): void;
  checkReview(): void;
  /**
   * Microsoft Store build, first start only: offers to bring over the office of the downloaded build. Returns
   * true if that was accepted and the app is about to restart.
   */
  storeFirstRun?(): Promise<boolean>;
}

export const office = {} as OfficeActions;

export function provide(actions: Partial<OfficeActions>): void {
  Object.assign(office, actions);
}
