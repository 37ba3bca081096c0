import type { LookupFailure } from '../../research/core/channels.js';
import type { SyncView } from './schedule.js';
import type { AgentJob, JobExtra, LookupOutcome } from './job.js';
import type { InboxItem, Schedule } from './state.js';

/** What Live Research offers to the office and to other features. */
export interface Research extends ResearchViews, ResearchRuns {}

/** Used by results and Settings. Functions that end in "Html" return safe HTML. */
interface ResearchViews {
  available(): boolean;
  /** Asks the back end for the current state of Live Research. */
  refresh(): Promise<unknown>;
  /** Whether this agent looks things up: the owner's choice, or else the default of the agent's role. */
  isOn(id: string): boolean;
  chipsHtml(item: Pick<InboxItem, 'sources'>): string;
  noteHtml(item: Pick<InboxItem, 'rsNote'>): string;
  /** The list of sources. Without any, and with `checked` false, a note that the answer wasn't checked online. */
  listHtml(item: Pick<InboxItem, 'sources'>, checked?: boolean): string;
  /** The list of sources as plain text, for copies and exports. Returns '' if there are none. */
  plainSources(item: Pick<InboxItem, 'sources'>): string;
  settingsOpen(): Promise<void>;
  /** Saves the section in Settings. Returns '' or an error message; Settings then stays open. */
  settingsSave(): Promise<string>;
}

/** Used by running jobs and schedules. Live Research counts the cost of its look-ups itself. */
interface ResearchRuns {
  wants(id: string, job: AgentJob): boolean;
  lookup(id: string, job: AgentJob, jobId: string): Promise<LookupOutcome | undefined>;
  /** A hint for the first job that would have used Live Research while it is off. It is shown only once. */
  offHint(): LookupOutcome | undefined;
  hinted(): Promise<void>;
  /**
   * Makes a look-up that a feature requests from the back end itself, and counts its cost even if it fails.
   * `agentId` and `jobId` say for which agent and job.
   */
  pays<T extends { cost?: number; lookups?: number }>(
    call: () => Promise<T>,
    agentId?: string,
    jobId?: string,
  ): Promise<T | LookupFailure>;
  /** The job options for the weekly report's schedule. */
  schedExtra(schedule: Schedule): JobExtra | undefined;
  /** Draws the weekly report's box into `#rsWeekly` on the Schedule tab. */
  renderReport(sync: SyncView): void;
  readonly RS_SYS: string;
  readonly NO_SOURCES: string;
}
