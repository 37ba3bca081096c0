import type { PrinterStatus, PrintFor } from './channels.js';

/** "unknown": it is over, but its printer has gone on since, and nobody saw how it ended. */
export type PrintEnd = 'done' | 'stopped' | 'failed' | 'unknown';

/** One print that Pelmora brought to a printer, kept over restarts. The only place that knows how it went. */
export interface Print {
  id: string;
  /** A saved printer. */
  printer: string;
  /** What its file is called there: no other print's is. */
  file: string;
  /** As people know it. */
  name: string;
  for: PrintFor | null;
  sent: number;
  /** Null: its file only lies on the printer. */
  started: number | null;
  /** Its file may have come only in part. */
  partial?: boolean;
  /** Its file is no longer there. */
  removed?: boolean;
  /** The printer starts it by itself when it is done with the others. */
  queued?: boolean;
  /** Its printer has been seen at it. */
  seen: boolean;
  /** Print watch saw it fail, and nobody has said otherwise. No printer notices that. */
  looksFailed?: boolean;
  /** How far it was, in percent, when its printer took a stop from Pelmora. */
  stoppedAt?: number;
  /** `progress`: how far it came, in percent, where its printer told. */
  ended: { how: PrintEnd; at: number; progress?: number | null } | null;
}

/** Told to start, and not known to be over. */
export const isUnderWay = ({ started, ended }: Print): boolean => started !== null && !ended;

/** On its way to be printed without anybody's doing. */
export const isComing = (print: Print): boolean =>
  isUnderWay(print) || (print.queued === true && !print.ended);

/** What became of it, for whoever waits for its pieces: what looks failed isn't done because its printer got to the end. */
export const judged = (print: Print): Print =>
  print.looksFailed && print.ended?.how === 'done'
    ? { ...print, ended: { ...print.ended, how: 'unknown' } }
    : print;

/** OctoPrint is simply ready again, and forgets the progress of what was canceled. */
export const isDone = ({ state, progress }: PrinterStatus): boolean =>
  state === 'Finished' || (state === 'Ready' && progress === 100);

export function endOf(status: PrinterStatus): PrintEnd {
  if (isDone(status)) return 'done';
  return status.state === 'Stopped with a problem' ? 'failed' : 'stopped';
}
