import type { LookupFailure } from '../../research/core/channels.js';
import type { SyncView } from './schedule.js';
import type { AgentJob, JobExtra, LookupOutcome } from './job.js';
import type { InboxItem, Schedule } from './state.js';

/** What the office and the features beside it use of Live Research's page. */
export interface Research extends ResearchViews, ResearchRuns {}

/** Live Research, as results and Settings show it. What answers a string answers safe markup. */
interface ResearchViews {
  available(): boolean;
  /** Asks the back end how Live Research stands now. */
  refresh(): Promise<unknown>;
  /** Whether this agent looks things up: the owner's choice, else what its job suggests. */
  isOn(id: string): boolean;
  chipsHtml(item: Pick<InboxItem, 'sources'>): string;
  noteHtml(item: Pick<InboxItem, 'rsNote'>): string;
  /** With `checked` false the list says that the answer was not checked online. */
  listHtml(item: Pick<InboxItem, 'sources'>, checked?: boolean): string;
  /** Plain text for copies and exports, or empty. */
  plainSources(item: Pick<InboxItem, 'sources'>): string;
  settingsOpen(): Promise<void>;
  /** Empty, or the sentence that stops Settings from saving. */
  settingsSave(): Promise<string>;
}

/** Live Research, as the task runner and the schedules use it. It counts what its lookups cost itself. */
interface ResearchRuns {
  wants(id: string, job: AgentJob): boolean;
  lookup(id: string, job: AgentJob, jobId: string): Promise<LookupOutcome | undefined>;
  /** Once ever: a task would have looked something up, had Live Research been on. */
  offHint(): LookupOutcome | undefined;
  hinted(): Promise<void>;
  /** Counts the lookups that a feature asks the back end for itself, whatever becomes of them, for an agent's job. */
  pays<T extends { cost?: number; lookups?: number }>(
    call: () => Promise<T>,
    agentId?: string,
    jobId?: string,
  ): Promise<T | LookupFailure>;
  /** What the weekly report's schedule adds to its task. */
  schedExtra(schedule: Schedule): JobExtra | undefined;
  /** Draws the weekly report's box into `#rsWeekly` on the Schedule tab. */
  renderReport(sync: SyncView): void;
  readonly RS_SYS: string;
  readonly NO_SOURCES: string;
}
