import type { PrinterStatus, PrintFor } from './channels.js';

/** "unknown": nobody saw how it ended, because the printer had already moved on. */
export type PrintEnd = 'done' | 'stopped' | 'failed' | 'unknown';

/** One print that Pelmora sent to a printer. The record of them outlives restarts, and says how each print went. */
export interface Print {
  id: string;
  /** The id of a saved printer. */
  printer: string;
  /** The file's name on the printer. Each upload gets a new one. A print that is started again there keeps it. */
  file: string;
  /** The file's name as the owner knows it. */
  name: string;
  for: PrintFor | null;
  sent: number;
  /** Null while the file is only stored on the printer. */
  started: number | null;
  /** The upload may have broken off, so the file may be incomplete. */
  partial?: boolean;
  /** The file is no longer on the printer. */
  removed?: boolean;
  /** It waits in the printer's own queue, and the printer will start it by itself. */
  queued?: boolean;
  /** Whether the printer has reported this print since it was started. */
  seen: boolean;
  /** Print watch saw it fail on camera, and the owner hasn't said otherwise. The printer itself can't tell. */
  looksFailed?: boolean;
  /** Its progress in percent when the printer accepted a stop from Pelmora. */
  stoppedAt?: number;
  /** `progress`: how far it got, in percent, if the printer reported that. */
  ended: { how: PrintEnd; at: number; progress?: number | null } | null;
}

/** Whether the print was started and isn't known to be over. */
export const isUnderWay = ({ started, ended }: Print): boolean => started !== null && !ended;

/** Whether the print is under way, or the printer will start it by itself. */
export const isComing = (print: Print): boolean =>
  isUnderWay(print) || (print.queued === true && !print.ended);

/** The print as its order should count it: one that looks failed isn't "done" just because the printer finished it. */
export const judged = (print: Print): Print =>
  print.looksFailed && print.ended?.how === 'done'
    ? { ...print, ended: { ...print.ended, how: 'unknown' } }
    : print;

/** OctoPrint never reports "Finished": it is "Ready" again, at 100 % unless the print was canceled. */
export const isDone = ({ state, progress }: PrinterStatus): boolean =>
  state === 'Finished' || (state === 'Ready' && progress === 100);

export function endOf(status: PrinterStatus): PrintEnd {
  if (isDone(status)) return 'done';
  return status.state === 'Stopped with a problem' ? 'failed' : 'stopped';
}
