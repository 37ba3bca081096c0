/**
 * Words of the office:
 * - owner: the person who uses Pelmora.
 * - agent: an AI worker. The desks "01" to "16" are always filled, and their roles depend on the kind of business. The
 *   hires "17" and "18" join later.
 * - Master Office: the room of agent 13 on the map, with the owner's desk. Agents bring finished work there.
 * - job: a task that was given to an agent, with its files and options (job.ts).
 * - result: what came of a job, as an item of the Inbox. A failed job has one too.
 * - conversation: a text result with the follow-ups to it.
 * - look-up: paid web research before a task is answered.
 * - settled: ended, with the result saved. Work that isn't settled is reported to the owner after a restart.
 */
import type { ratesAt } from '../../ai/core/models.js';
import type { ProviderId } from '../../ai/core/providers.js';
import type { Measures, ModelFiles } from '../../models/core/model.js';
import type { JobExtra, JobKind, ResearchSource, ResultKind } from './job.js';
import type { BusinessTemplate } from './templates/shapes.js';

/** The whole office as the page keeps it in memory and the shell writes it to state.json. */
export interface OfficeState {
  settings: OfficeSettings;
  /** "01" to "16" always; "17" and "18" once hired. */
  team: Record<string, TeamEntry>;
  /** Newest first. */
  inbox: InboxItem[];
  schedules: Schedule[];
  usage: MonthlyUsage;
  /**
   * Usage of other months that this computer's clock has shown lately. A clock that jumps between months loses
   * no spending.
   */
  otherMonths?: MonthlyUsage[];
  stats: { first: number; delivered: number; lastOpen?: string };
  review: { done: boolean; asked: number; at: number };
  /**
   * Ids of jobs and costs that are settled, but may still be listed in under_way.json. After a crash, they
   * aren't reported as lost.
   */
  settled: string[];
  starterDone?: boolean;
  archiveWarned?: boolean;
  archivedNote?: boolean;
  /** Data of the Business Manager. The business profile is `settings.biz`. */
  biz?: Record<string, unknown>;
}

export interface Rate {
  /** US dollars per million tokens. */
  in: number;
  out: number;
}

export interface OfficeSettings {
  provider: ProviderId;
  model: Record<string, string>;
  rates: Record<string, Rate>;
  /**
   * The list prices (`ratesAt`) at the last start. A price in `rates` that differs from its list price was set
   * by the owner.
   */
  listed: ReturnType<typeof ratesAt>;
  /**
   * The template's roles and instructions at the last start. Where an agent differs from them, the owner has
   * changed it.
   */
  desks: BusinessTemplate['agents'];
  biz: BusinessProfile;
  /** Monthly limit in US dollars for all agents together. */
  budget: number;
  boss: 'woman' | 'man';
  setupDone: boolean;
  typePicked?: boolean;
  share?: boolean;
  notify?: boolean;
  guide?: { state: string; at: number };
}

export type BusinessType = 'contractor' | 'printing3d' | 'realestate' | 'ecommerce' | 'agency';

export interface BusinessProfile {
  /**
   * Usually a `BusinessType`. An office synced from a newer Pelmora may have an unknown type, so read it with
   * `typeOf`.
   */
  type: string;
  name?: string;
  about?: string;
  services?: string;
  area?: string;
  hours?: string;
  contact?: string;
  tone?: string;
  faq?: string;
  facts?: string;
  avoid?: string;
  site?: string;
}

/**
 * Settings of an agent that don't depend on their role. They stay when the kind of business changes. `WHOSE_TERMS`
 * says which of them are synced, and restored from a backup.
 */
export interface AgentTerms {
  /** The agent's own monthly limit in US dollars. 0 = none. */
  budget: number;
  /** Empty = the main provider. */
  provider: ProviderId | '';
}

export interface TeamEntry extends AgentTerms {
  name: string;
  role: string;
  instr: string;
  web: boolean;
  t3d: boolean;
  img?: boolean;
  biz?: boolean;
  /** Whether the agent uses Live Research, if the owner has chosen. Missing = the default of the role. */
  research?: boolean;
}

interface Turn {
  ask: string;
  answer: string;
  at: number;
  cost: number;
}

/** Files from one of the 3D Studio's makers, which are forms for things like name signs. */
export interface StudioOutput {
  title: string;
  dir: string;
  files: { path: string; label: string; type: string }[];
  preview?: string;
}

/** Most results in the Inbox. The oldest ones beyond that are moved to the archive. */
export const MAX_INBOX = 500;

/** Most results in one call to the archive. */
export const MOST_ARCHIVED = 2000;

export interface InboxItem {
  uid: string;
  /** The agent who did the work. */
  id: string;
  task: string;
  files: string[];
  text: string;
  at: number;
  status?: 'new' | 'approved';
  error?: boolean;
  inTok?: number;
  outTok?: number;
  cost?: number;
  kind?: ResultKind;
  thumb?: string | null;
  threadOf?: string;
  /** Uid of the picture or model that this one is a changed version of. */
  changeOf?: string;
  /** On a failed result: the options of its job, for trying again. */
  from?: JobExtra;
  turns?: Turn[];
  first?: string;
  edited?: boolean;
  sources?: ResearchSource[];
  checked?: boolean;
  rsNote?: string;
  rsHint?: boolean;
  kindNote?: 'print' | 'listing';
  pics?: { path: string; mime: string }[];
  for3d?: boolean;
  model?: ModelFiles & Partial<Measures>;
  version?: number;
  /** `version` is the model version that the photos show. */
  photos?: { look: string; files: string[]; version: number };
  spin?: { file: string; poster: string; version: number };
  by?: 'you';
  draft?: boolean;
  studio?: Record<string, unknown>;
  out?: StudioOutput;
  biz?: Record<string, unknown>;
}

export interface Schedule {
  uid: string;
  agent: string;
  /** The kind of work when the schedule was made. The agent's role may have changed since. */
  kind?: JobKind;
  task: string;
  freq: 'daily' | 'weekdays' | 'weekly';
  /** Local time, HH:MM. */
  time: string;
  /** "0" = Sunday. */
  dow: string;
  created: number;
  /** Time of the last start in milliseconds. 0 = never. */
  lastRun: number;
  /** Local date (YYYY-MM-DD) on which the schedule last ran by itself. */
  ranOn?: string;
  /** Other recent dates of this kind. If the clock is set back to one, the schedule doesn't run again. */
  ranBefore?: string[];
  paused?: boolean;
  /** The schedule came with a backup, and doesn't run until the owner agrees. */
  restored?: boolean;
  /** With sync: id of the computer that runs the schedule. */
  host?: string;
  biz?: 'plan' | 'week';
  research?: { kind: 'weekly'; topic: string; custom?: string };
}

interface Counter {
  cost: number;
  n: number;
}

export interface MonthlyUsage {
  /** Local month, YYYY-MM. */
  month: string;
  cost: number;
  inTok: number;
  outTok: number;
  agents: Record<string, number>;
  rs?: Counter;
  helper?: Counter;
  watch?: Counter;
}
