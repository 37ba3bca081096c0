import type { MakerDescriptor } from '../core/channels.js';
import type { Fonts } from './fields.js';
import type { StudioView } from './view.js';

/** One run in flight. */
export interface StudioPageJob {
  d: MakerDescriptor;
  /** The form it was started from. */
  view: StudioView;
  status: string;
  started: number;
  stopping?: true;
}

/** What the Studio's screen knows, for as long as the page lives. */
export const STU = {
  cat: [] as readonly MakerDescriptor[],
  fonts: [] as Fonts,
  /** The group shown. */
  tab: 'all',
  /** The search as typed. */
  q: '',
  /** The form on screen, or the one last shown; none while the grid is. */
  view: null as StudioView | null,
  /** The makers at work, in the order they began, whether the window is open or not. */
  jobs: new Map<string, StudioPageJob>(),
  /** The Inbox entry of a model that the next forms begin with. */
  pre: undefined as string | undefined,
};
