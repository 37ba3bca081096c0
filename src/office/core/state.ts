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
  /** The other months that this computer's clock has shown lately. */
  otherMonths?: MonthlyUsage[];
  stats: { first: number; delivered: number; lastOpen?: string };
  review: { done: boolean; asked: number; at: number };
  /** Tasks and bills that are settled, for as long as the note of what is under way may still name them. */
  settled: string[];
  starterDone?: boolean;
  archiveWarned?: boolean;
  archivedNote?: boolean;
  /** The Business Manager's own record; the business profile is settings.biz. */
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
  /** What `ratesAt` said when the office was last opened: it tells the owner's own prices from filled-in ones. */
  listed: ReturnType<typeof ratesAt>;
  /** What the template said of each desk then: it tells the owner's own words from filled-in ones. */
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
  /** A newer Pelmora may know more kinds and share its office: `typeOf` tells by which one it goes here. */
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

/** What is agreed with an agent, whatever its work is: another kind of business and a restored backup leave it as it is. */
export interface AgentTerms {
  /** Own monthly limit in dollars; 0 = none. */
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
  /** Only an explicit Live Research choice; missing = the role's default. */
  research?: boolean;
}

interface Turn {
  ask: string;
  answer: string;
  at: number;
  cost: number;
}

/** The files that a maker of the 3D Studio made. */
export interface StudioOutput {
  title: string;
  dir: string;
  files: { path: string; label: string; type: string }[];
  preview?: string;
}

/** More results than these go to the archive, the oldest first. */
export const MAX_INBOX = 500;

/** One call to the archive takes this many results. */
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
  /** The picture or model that this one was made from. */
  changeOf?: string;
  /** On a failure: what its job was started with. */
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
  /** `version`: of the model that they show. */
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
  /** What kind of work it is, whoever has that desk by now. */
  kind?: JobKind;
  task: string;
  freq: 'daily' | 'weekdays' | 'weekly';
  /** Local time, HH:MM. */
  time: string;
  /** "0" = Sunday. */
  dow: string;
  created: number;
  /** Milliseconds of the last start; 0 = never. */
  lastRun: number;
  /** The local date on which the clock last started it, and the dates before. */
  ranOn?: string;
  ranBefore?: string[];
  paused?: boolean;
  /** It came with a backup, and waits until the owner has said yes. */
  restored?: boolean;
  /** Under sync: the computer that runs it. */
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
