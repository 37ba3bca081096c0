/** What every worker of a Studio run gets and answers: the engine's recipes, Image to SVG and the photo makers. */

export interface StudioJob {
  /** Shows the owner what is going on. */
  say(text: string): void;
  readonly stopped: boolean;
  /** Its signal ends the work at once. */
  readonly handle: AbortController;
}

export interface RecipeFile {
  path: string;
  label?: string;
  type?: string;
}

/** Everything in it is checked against the job's folder before the owner sees it. */
export interface RecipeReply {
  ok: boolean;
  error?: string;
  /** `error` tells the owner nothing. */
  fault?: boolean;
  /** Fewer models at once would work. */
  too_much?: boolean;
  /** For the support log, never shown. */
  detail?: string;
  kind?: 'model' | 'files';
  title?: string;
  summary?: string;
  /** What of it may cost a print. */
  doubt?: string;
  files?: RecipeFile[];
  /** A PNG. */
  preview?: string;
  model?: Partial<Record<'blend' | 'glb' | 'stl' | 'preview' | 'photo' | 'threemf', string>> & {
    /** What each print takes, where that isn't all at once. */
    plates?: { stl: string; threemf?: string }[];
  };
  stats?: Record<string, unknown>;
  open_edges?: number;
  /** A page to print, and where the PDF goes. */
  pdf_from_html?: string;
  pdf_path?: string;
  pdf_label?: string;
  pdf_landscape?: boolean;
  pdf_page?: string;
}
