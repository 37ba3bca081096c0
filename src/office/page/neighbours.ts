import type { Result } from '../../base/core/result.js';
import type { JobEvent } from '../../threed/core/channels.js';
import type { AgentJob, JobExtra } from '../core/job.js';
import type { Research } from '../core/research.js';
import type { InboxItem, Schedule } from '../core/state.js';

/**
 * The features the office works with, as far as it relies on them. Each one's page script publishes its own
 * global; until it does, the feature is missing here and its buttons aren't shown.
 */
export interface Neighbours {
  /** Made once at start from PLM_RESEARCH, as are the manager and the guide from theirs. */
  research?: Research;
  manager?: ManagerViews & ManagerRuns & ManagerEntry;
  keywords?: { role(id: string | null): void };
  guide?: { start(): void; maybeOffer?(fresh: boolean): unknown; running?(): boolean };
  readonly workshop: Workshop | undefined;
  readonly studio: Studio | undefined;
  readonly photos: { open(item: InboxItem): void } | undefined;
  readonly phone: PhoneLink | undefined;
}

/** The Business Manager's own tasks and schedules. */
export interface ManagerRuns {
  run(id: string, job: AgentJob): Promise<void>;
  sched(schedule: Schedule): JobExtra | undefined;
  /** Brings the manager back to its desk when it is turned on. */
  boot(): void;
}

/** The Business Manager's way in on the Assign tab. */
export interface ManagerEntry {
  role(id: string | null): void;
  open(): void;
  /** Safe markup of the card that offers to turn it on. */
  lockCardHtml(): string;
}

/** The Business Manager's own Inbox entries. */
export interface ManagerViews {
  /** The markup of one `<li data-uid>`. */
  li(item: InboxItem): string;
  click(button: HTMLElement, item: InboxItem): Promise<boolean>;
  change(event: Event, item: InboxItem): boolean;
}

export interface Workshop {
  /** Prepares the live view of a build. */
  begin?(build: {
    jobId: string;
    agentId: string;
    name: string;
    role: string;
    pic: string;
    task: string;
    show: boolean;
  }): void;
  event?(event: JobEvent): void;
  /** Shows a running build. */
  open?(jobId: string): void;
  stopping?(jobId: string): void;
  view?(item: InboxItem & { name: string; role: string; pic: string }): Promise<Result>;
}

export interface Studio {
  open(options: { tab?: string; modelUid?: string; recipe?: string }): Promise<void>;
  /** Opens the maker of this result with the settings that made it. */
  again?(item: InboxItem): Promise<void>;
  /** Its running jobs at the top of Working now: safe markup, whose buttons the Studio answers itself. */
  activeHtml?(): string;
  activeIds?(): string[];
  /** Shows its header button and how many of its jobs run. */
  syncButton?(): void;
}

export interface PhoneLink {
  /** Sends an open phone what changed in the office. */
  stateSoon?(): void;
  notify(item: InboxItem): void;
  /** Safe markup; empty while no phone is paired. */
  buttonHtml(action: string, attributes: string, uid: string, index?: number): string;
  messageHtml(uid: string): string;
  send(button: HTMLElement, call: 'send_model' | 'send_file', request: object): Promise<unknown>;
  /** Redraws Settings' list of paired phones. */
  syncPhones(): Promise<void>;
}

const page = globalThis as {
  PLM_WS?: Workshop;
  PLM_STUDIO_API?: Studio;
  PLM_PHOTOS?: { open(item: InboxItem): void };
  PLM_PHONE?: PhoneLink;
};

export const neighbours: Neighbours = {
  get workshop() {
    return page.PLM_WS;
  },
  get studio() {
    return page.PLM_STUDIO_API;
  },
  get photos() {
    return page.PLM_PHOTOS;
  },
  get phone() {
    return page.PLM_PHONE;
  },
};
