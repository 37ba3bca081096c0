import type { Attachment } from '../../ai/core/request.js';
import type { JobExtra } from '../core/job.js';
import type { InboxItem } from '../core/state.js';

/**
 * What one part of the office asks of another: the file that owns an action provides it once, everyone else
 * calls `office.assign(...)`. This keeps the screens from importing each other in circles.
 */
export interface OfficeActions {
  /** The message line under the Send button. */
  note(message: string, isError?: boolean): void;
  showTab(tab: 'assign' | 'inbox' | 'schedule' | 'team'): void;
  /** Shows the Assign tab with this agent chosen and the cursor in the task box. */
  chooseAgent(id: string | null): void;
  confirm(question: { title: string; text: string; yes: string; danger?: boolean }): Promise<boolean>;
  toast(message: string, buttons: { label: string; go: 'about' | 'close' }[]): void;

  assign(id: string, task: string, files?: Attachment[], extra?: JobExtra): 'gone' | 'queued' | 'started';
  /** Empty, or the sentence that says why the agent may not spend now. */
  overBudget(id: string): string;
  stopJob(id: string): void;

  openView(item: InboxItem): void;
  openSettings(options?: { firstRun?: boolean; section?: 'research' }): void;
  /** Resolves when the form closes. */
  openAbout(options?: { firstRun?: boolean }): Promise<void>;
  openAgent(id: string): void;
  openReportAi(item: InboxItem): void;
  /** A new result is in the Inbox or the tray's notice was clicked. */
  freshResult(): void;
  checkReview(): void;
}

export const office = {} as OfficeActions;

export function provide(actions: Partial<OfficeActions>): void {
  Object.assign(office, actions);
}
