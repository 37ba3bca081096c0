import type { MakerDescriptor } from '../core/channels.js';
import type { Fonts } from './fields.js';
import type { StudioView } from './view.js';

/** A running maker. */
export interface StudioPageJob {
  d: MakerDescriptor;
  /** The form it was started from. */
  view: StudioView;
  status: string;
  started: number;
  stopping?: true;
}

/** The state of the Studio's window. Kept until the page closes. */
export const STU = {
  cat: [] as readonly MakerDescriptor[],
  fonts: [] as Fonts,
  /** The selected group of makers. */
  tab: 'all',
  /** The search text. */
  q: '',
  /** The open form, or the last open one if the window is closed. Null while the catalog is shown. */
  view: null as StudioView | null,
  /** The running makers by job id, in the order of their start. They run on when the window is closed. */
  jobs: new Map<string, StudioPageJob>(),
  /** The Inbox entry of a model that is already picked in the next forms. */
  pre: undefined as string | undefined,
};
