import type { Result } from '../../base/core/result.js';
import type { Drawn } from '../../base/page/draw.js';
import type { PhoneItem } from '../../phone/core/messages.js';
import type { JobEvent } from '../../threed/core/channels.js';
import type { AgentJob, JobExtra, RunningJob } from '../core/job.js';
import type { Research } from '../core/research.js';
import type { InboxItem, Schedule } from '../core/state.js';

/**
 * What the office and the features use of each other. Each feature's page script hands its part to addFeature()
 * (api.ts); until it does, the feature is missing here and its buttons aren't shown.
 */
export interface Neighbours {
  research?: Research;
  manager?: ManagerViews & ManagerRuns & ManagerEntry;
  keywords?: { role(id: string | null): void };
  guide?: { start(): void; maybeOffer?(fresh: boolean): unknown; running?(): boolean };
  workshop?: Workshop;
  studio?: Studio;
  photos?: { open(item: InboxItem): void };
  phone?: PhoneLink;
  /** What Print watch told phones, which no Inbox holds. */
  watch?: { told(uid: string): PhoneItem | undefined };
}

/** How a Business Manager job ended. `after` runs once its items are in the Inbox. */
export type ManagerEnd =
  | { items: InboxItem[]; after?: () => void }
  /** `cost`: what was spent on it all the same, in US dollars. */
  | { error: string; cost?: number; stopped?: never }
  | { stopped: true };

/** The Business Manager's own tasks and schedules. */
interface ManagerRuns {
  /** Only these can be stopped. */
  usesAi(job: AgentJob): boolean;
  /** Empty, or why an agent can't do such a job of its now. */
  whyNot(id: string, job: JobExtra): string;
  /** An agent's job came to nothing, perhaps one from its plan. */
  failed(job: AgentJob, why: string): void;
  /** Does one of its jobs, at whichever agent's desk. */
  run(id: string, job: RunningJob): Promise<ManagerEnd>;
  sched(schedule: Schedule): JobExtra | undefined;
  /** Whether a job that the last run of the page took along is done anew by itself. */
  comesAgain(job: JobExtra): boolean;
  /** Brings the manager back to its desk when it is turned on. */
  boot(): void;
}

/** The Business Manager's way in on the Assign tab. */
interface ManagerEntry {
  role(id: string | null): void;
  open(): void;
  /** Safe markup of the card that offers to turn it on. */
  lockCardHtml(): string;
}

/** The Business Manager's own Inbox entries. */
interface ManagerViews {
  /** What stands between an entry's task and its buttons. */
  body(item: InboxItem): Drawn;
}

interface Workshop {
  /** The open model has changes that the end of the page would lose. */
  unsaved?(): boolean;
  /** At a start: the model that was open when Pelmora ended by itself. */
  offerUnsaved?(): unknown;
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
  /** Opens a 3D file of the owner's, if asked from the Downloads folder. */
  openOwn?(options?: { from?: 'downloads' }): unknown;
}

interface Studio {
  open(options: { tab?: string; modelUid?: string; recipe?: string }): Promise<void>;
  /** Opens the maker of this result with the settings that made it. */
  again?(item: InboxItem): Promise<void>;
  /** Shows its header button and how many of its jobs run. */
  syncButton?(): void;
}

type PhoneSend = 'send_model' | 'send_file' | 'send_edit' | 'send_motion';

interface PhoneLink {
  /** Sends an open phone what changed in the office. */
  stateSoon?(): void;
  notify(item: InboxItem): void;
  /** Safe markup; empty while no phone is paired. */
  buttonHtml(action: string, attributes: string, uid: string, index?: number, look?: string): string;
  messageHtml(uid: string): string;
  /** `uid` in the request is whose message line tells of it. */
  send(button: HTMLElement, call: PhoneSend, request: object): Promise<unknown>;
  /** Redraws Settings' list of paired phones. */
  syncPhones(): Promise<void>;
}

/** Four of them are page globals as well. */
const GLOBALS = {
  workshop: 'PLM_WS',
  studio: 'PLM_STUDIO_API',
  photos: 'PLM_PHOTOS',
  phone: 'PLM_PHONE',
};

export const neighbours: Neighbours = {};
for (const [part, name] of Object.entries(GLOBALS))
  Object.defineProperty(neighbours, part, {
    get: () => Reflect.get(globalThis, name) as unknown,
    set(value: unknown) {
      Reflect.set(globalThis, name, value);
    },
  });
