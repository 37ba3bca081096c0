import type { FieldValue, MakerDescriptor, StudioFile } from './channels.js';

/** What the Studio's screen and its photo add-on (the page global PLM_PHOTO) know of each other. */

/** One maker's form, as far as the add-on reads and writes it. */
export interface PhotoForm {
  readonly d: MakerDescriptor;
  vals: Record<string, FieldValue>;
  /** The chosen picture; `url` shows it. */
  pic: { url: string } | null;
  jobId: string | null;
  result: { title: string; files: readonly StudioFile[]; thumb?: string } | null;
  err: string;
  info: string;

  // The add-on's own.
  /** A picked folder, used instead of one picture. */
  batch?: { token: string; name: string; count: number; more: number; unusable: number } | null;
  /** The maker to return to once the picture is bigger. */
  back?: { recipe: string; params: Record<string, FieldValue> } | null;
  picSize?: { w: number; h: number; url: string } | null;
  measuring?: boolean;
  /** The last run took a whole folder. */
  lastBatch?: boolean;
}

/** The members of the page global PLM_STUDIO_API that the add-on uses. */
export interface StudioScreen {
  open(options: { recipe: string; input?: string; params?: Record<string, FieldValue> }): Promise<void>;
  /** The form on screen, or the one last shown. */
  view(): PhotoForm | null;
  /** Draws the form's right-hand side, or its picture area, again. */
  side(): void;
  input(): void;
  cat(): readonly MakerDescriptor[];
}
