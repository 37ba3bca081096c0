import type { Result } from '../../base/core/result.js';
import type { Drawn } from '../../base/page/draw.js';
import type { PhoneItem } from '../../phone/core/messages.js';
import type { JobEvent } from '../../threed/core/channels.js';
import type { AgentJob, JobExtra, RunningJob } from '../core/job.js';
import type { Research } from '../core/research.js';
import type { InboxItem, Schedule } from '../core/state.js';

/**
 * The functions that features offer to the office and to each other. A feature's `create` returns its part (see
 * api.ts). Until its script has loaded, the part is undefined and the office hides its buttons.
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
  /** Finds a Print watch alert that was sent to phones. Alerts aren't Inbox items. */
  watch?: { told(uid: string): PhoneItem | undefined };
}

/** How a Business Manager job ended. `after` is called once `items` are in the Inbox. */
export type ManagerEnd =
  | { items: InboxItem[]; after?: () => void }
  /** `cost`: US dollars that were spent before the job failed. */
  | { error: string; cost?: number; stopped?: never }
  | { stopped: true };

/** How the office runs the Business Manager's jobs and schedules. */
interface ManagerRuns {
  /** Whether the job asks an AI. Only such jobs can be stopped. */
  usesAi(job: AgentJob): boolean;
  /** Returns why the agent can't do this Business Manager job now, or '' if they can. */
  whyNot(id: string, job: JobExtra): string;
  /** Called for every job that failed, because it may be one from the manager's plan. */
  failed(job: AgentJob, why: string): void;
  /** Runs one of the manager's jobs. `id` is the agent who does it. */
  run(id: string, job: RunningJob): Promise<ManagerEnd>;
  sched(schedule: Schedule): JobExtra | undefined;
  /**
   * Whether the manager starts this job again by itself after the page was closed on it. The Inbox then needs
   * no "try again" entry for it.
   */
  comesAgain(job: JobExtra): boolean;
  /** At page start: seats the manager in the office if it is turned on. */
  boot(): void;
}

/** What the Assign tab shows of the Business Manager. */
interface ManagerEntry {
  role(id: string | null): void;
  open(): void;
  /** The card that offers to turn the manager on, as safe HTML. */
  lockCardHtml(): string;
}

/** How the Inbox draws the Business Manager's items. */
interface ManagerViews {
  /** The part between an item's title and its buttons. */
  body(item: InboxItem): Drawn;
}

interface Workshop {
  /** Whether the open model has changes that closing the page would lose. */
  unsaved?(): boolean;
  /** At page start: offers to reopen a model whose changes weren't saved when Pelmora crashed. */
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
  /** Lets the owner open a 3D file of their own. The dialog starts in Downloads if asked to. */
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
  /** Sends the office's changes to connected phones, a moment later. */
  stateSoon?(): void;
  notify(item: InboxItem): void;
  /** A "Send to phone" button as safe HTML, or '' while no phone is paired. */
  buttonHtml(action: string, attributes: string, uid: string, index?: number, look?: string): string;
  messageHtml(uid: string): string;
  /** Sends a file to the phone. The outcome shows in the message line whose uid is `request.uid`. */
  send(button: HTMLElement, call: PhoneSend, request: object): Promise<unknown>;
  /** Redraws the list of paired phones in Settings. */
  syncPhones(): Promise<void>;
}

/** These four are stored as page globals. The photo tools read PLM_STUDIO_API. */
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
