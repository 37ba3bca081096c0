import type { Attachment } from '../../ai/core/request.js';
import type { Result } from '../../base/core/result.js';
import type { ProviderId } from '../../ai/core/providers.js';
import type { AgentJob, AgentRuntime, JobExtra } from '../core/job.js';
import type { InboxItem } from '../core/state.js';

/** `by`: the name of the agent who does it. */
export type SentBack = Result<{ queued: boolean; by: string }>;
export type ToastWay = 'about' | 'schedule' | 'close';

/**
 * What one part of the office asks of another: the file that owns an action provides it once, everyone else
 * calls `office.assign(...)`. This keeps the screens from importing each other in circles.
 */
export interface OfficeActions {
  /** The message line under the Send button. */
  note(message: string, isError?: boolean): void;
  /** What an agent, or the whole 'team', is doing now. It goes once that is done. */
  working(who: string, message: string): void;
  /** While changes can't be written, the message line keeps saying so. Empty: they are on the disk. */
  unsaved(warning: string): void;
  showTab(tab: 'assign' | 'inbox' | 'schedule' | 'team'): void;
  /** Shows the Inbox with this result on screen. */
  showResult(uid: string): void;
  /**
   * Shows the Assign tab with this agent chosen and the cursor in the task box, which may get a task. `extra`: what that
   * was started with before.
   */
  chooseAgent(id: string | null, task?: string, extra?: JobExtra): void;
  confirm(question: { title: string; text: string; yes: string; danger?: boolean }): Promise<boolean>;
  toast(message: string, buttons: { label: string; go: ToastWay }[], hint?: string): void;

  assign(id: string, task: string, files?: Attachment[], extra?: JobExtra): 'gone' | 'queued' | 'started';
  /** Files wait on the Assign tab to go with the next task. */
  filesWaiting(): boolean;
  /** Asks whatever this agent is working on to stop. */
  stopJob(id: string): void;
  /** The job behind a recent result, with its attachments; none after a restart. */
  keptJob(uid: string): AgentJob | undefined;
  /** The 3D designer turns this picture into a model. */
  make3d(item: InboxItem): void | Promise<void>;
  /** Empty, or why an agent can't do such a job now. */
  whyNotWork(id: string, task: string, files: readonly Attachment[], extra?: JobExtra): string;
  /** The agent answers the owner's message about a result, or does it again. */
  sendBack(item: InboxItem, feedback: string, watch: boolean, extra?: JobExtra): Promise<SentBack>;
  /** Starts an idle agent's next queued task, if there is one. */
  nextInQueue(agent: AgentRuntime): void;

  openView(item: InboxItem, focusChat?: boolean): void;
  /** A follow-up was answered: the result view says so when it shows this conversation. */
  newAnswer(uid: string): void;
  /** Resolves once Settings is on screen. */
  openSettings(options?: {
    section?: 'research' | 'meshy';
    /** The one whose key is missing. */
    provider?: ProviderId;
    /** Why Settings opened by itself. */
    hint?: string;
  }): Promise<void>;
  /** The first-run setup; resolves when it closes. */
  openSetup(): Promise<void>;
  openStarter(): void;
  /** Resolves when the form closes. */
  openAbout(options?: { firstRun?: boolean }): Promise<void>;
  openAgent(id: string): void;
  openReportAi(item: InboxItem): void;
  /** A new result is in the Inbox or the tray's notice was clicked. */
  freshResult(): void;
  checkReview(): void;
  /**
   * Microsoft Store build, first start: offers to bring over the office of the downloaded build. True when it is
   * on its way and the application is about to restart.
   */
  storeFirstRun?(): Promise<boolean>;
}

export const office = {} as OfficeActions;

export function provide(actions: Partial<OfficeActions>): void {
  Object.assign(office, actions);
}
