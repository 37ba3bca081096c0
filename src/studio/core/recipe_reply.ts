/**
 * What a worker gets and returns. A worker makes the files when the owner uses a tool of the 3D Studio. It's a script in
 * the 3D engine (a recipe), Image to SVG or the photo makers.
 */

export interface StudioJob {
  /** Shows the owner what is going on. */
  say(text: string): void;
  readonly stopped: boolean;
  /** When its signal is aborted, the work has to end at once. */
  readonly handle: AbortController;
}

export interface RecipeFile {
  path: string;
  label?: string;
  type?: string;
}

/** What a worker returns. Its paths are checked before the owner sees them: they must be in the job's folder. */
export interface RecipeReply {
  ok: boolean;
  error?: string;
  /** `error` is only for the log, because it wouldn't help the owner. */
  fault?: boolean;
  /** Fewer models at once would work. */
  too_much?: boolean;
  /** For the support log, never shown. */
  detail?: string;
  kind?: 'model' | 'files';
  title?: string;
  summary?: string;
  /** Warns the owner of something that may ruin the print. */
  doubt?: string;
  files?: RecipeFile[];
  /** The path of a PNG. */
  preview?: string;
  model?: Partial<Record<'blend' | 'glb' | 'stl' | 'preview' | 'photo' | 'threemf', string>> & {
    /** The files of each print, if the model doesn't fit into one. */
    plates?: { stl: string; threemf?: string }[];
  };
  stats?: Record<string, unknown>;
  open_edges?: number;
  /** The path of an HTML page to print, and that of the PDF to make from it. */
  pdf_from_html?: string;
  pdf_path?: string;
  pdf_label?: string;
  pdf_landscape?: boolean;
  pdf_page?: string;
}
