/** What must go from every report of this computer, and the code file names that may stay. */
export interface ScrubEnv {
  /** The name of the owner's account on this computer; may be empty. */
  user: string;
  host: string;
  /** Private texts, removed wherever they stand. */
  exact: string[];
  known: ReadonlySet<string>;
}

export const CODE_FILE = '(?:[cm]?js|ts|html|py)';

export function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}
