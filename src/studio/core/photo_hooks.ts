import type { FieldValue, MakerDescriptor, StudioFile } from './channels.js';

/** The interfaces between the 3D Studio's page and its photo add-on, which is the page global PLM_PHOTO. */

/** The part of a maker's form that the add-on reads and writes. */
export interface PhotoForm {
  readonly d: MakerDescriptor;
  vals: Record<string, FieldValue>;
  /** The picked picture. `url` can be shown in an image. */
  pic: { url: string } | null;
  jobId: string | null;
  result: { title: string; files: readonly StudioFile[]; thumb?: string } | null;
  err: string;
  info: string;

  // Only the add-on uses the members below.
  /** A folder of photos that is used instead of one picture. */
  batch?: { token: string; name: string; count: number; more: number; unusable: number } | null;
  /** The maker to return to when the picture has been enlarged. */
  back?: { recipe: string; params: Record<string, FieldValue> } | null;
  picSize?: { w: number; h: number; url: string } | null;
  measuring?: boolean;
  /** Whether the last run processed a whole folder. */
  lastBatch?: boolean;
}

/** The members of the page global PLM_STUDIO_API that the add-on uses. */
export interface StudioScreen {
  open(options: { recipe: string; input?: string; params?: Record<string, FieldValue> }): Promise<void>;
  /** The form on screen, or the one last shown. */
  view(): PhotoForm | null;
  /** Redraws the form's right side. `input` redraws its picture area. */
  side(): void;
  input(): void;
  cat(): readonly MakerDescriptor[];
}
