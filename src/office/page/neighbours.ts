import type { Result } from '../../base/core/result.js';
import type { InboxItem } from '../core/state.js';

/**
 * The features the office works with, as far as it relies on them. Each one's page script publishes its own
 * global; until it does, the feature is missing here and its buttons aren't shown.
 */
export interface Neighbours {
  /** Made once at start from PLM_RESEARCH, as are the manager and the guide from theirs. */
  research?: ResearchViews;
  manager?: ManagerViews;
  guide?: { start(): void };
  readonly workshop: Workshop | undefined;
  readonly studio: Studio | undefined;
  readonly photos: { open(item: InboxItem): void } | undefined;
  readonly phone: PhoneLink | undefined;
}

/** Live Research, as results and Settings show it. What answers a string answers safe markup. */
export interface ResearchViews {
  available(): boolean;
  chipsHtml(item: InboxItem): string;
  noteHtml(item: InboxItem): string;
  /** With `checked` false the list says that the answer was not checked online. */
  listHtml(item: InboxItem, checked?: boolean): string;
  /** Plain text for copies and exports, or empty. */
  plainSources(item: InboxItem): string;
  settingsOpen(): Promise<void>;
  /** Empty, or the sentence that stops Settings from saving. */
  settingsSave(): Promise<string>;
}

/** The Business Manager's own Inbox entries. */
export interface ManagerViews {
  /** The markup of one `<li data-uid>`. */
  li(item: InboxItem): string;
  click(button: HTMLElement, item: InboxItem): Promise<boolean>;
  change(event: Event, item: InboxItem): boolean;
}

export interface Workshop {
  view?(item: InboxItem & { name: string; role: string; pic: string }): Promise<Result>;
}

export interface Studio {
  open(options: { tab?: string; modelUid?: string; recipe?: string }): Promise<void>;
  /** Opens the maker of this result with the settings that made it. */
  again?(item: InboxItem): Promise<void>;
}

export interface PhoneLink {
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
