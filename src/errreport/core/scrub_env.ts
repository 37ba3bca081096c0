/** What must be removed from this computer's reports, and the names of code files that may stay. */
export interface ScrubEnv {
  /** The name of the owner's account on this computer; may be empty. */
  user: string;
  host: string;
  /** Private texts. They are removed wherever they appear. */
  exact: string[];
  known: ReadonlySet<string>;
}

export const CODE_FILE = '(?:[cm]?js|ts|html|py)';

export function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}
