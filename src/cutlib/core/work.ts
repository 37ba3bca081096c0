import type { Deflate } from '../../base/core/png.js';
import type { Thumb } from './catalog.js';
import { catalog, files, preview, thumb } from './job.js';
import { PlainError } from '../../base/core/plain_error.js';

/** A request from the back end to the cut-file worker. */
export interface CutRequest {
  seq: number;
  op: 'catalog' | 'thumbs' | 'preview' | 'files';
  args: readonly unknown[];
}

export type CutAnswer =
  | { seq: number; ok: true; r: unknown }
  /** `plain` is true if the message was written for the owner. */
  | { seq: number; ok: false; plain: boolean; message: string };

export function answer({ seq, op, args }: CutRequest, deflate: Deflate): CutAnswer {
  try {
    return { seq, ok: true, r: run(op, args, deflate) };
  } catch (error) {
    return { seq, ok: false, plain: error instanceof PlainError, message: message(error) };
  }
}

function run(op: CutRequest['op'], args: readonly unknown[], deflate: Deflate): unknown {
  const [id, values, size] = args as [string, unknown, number | undefined];
  switch (op) {
    case 'catalog':
      return catalog();
    case 'thumbs':
      return (args[0] as readonly string[]).map(thumbOrError);
    case 'preview':
      return preview(id, values, size);
    case 'files':
      return files(id, values, size, deflate);
    default:
      throw new Error('unknown job');
  }
}

/** If one template fails, the others must still get their pictures. */
function thumbOrError(id: string): Thumb | { id: string; error: string } {
  try {
    return thumb(id);
  } catch (error) {
    return { id, error: message(error) };
  }
}

const message = (error: unknown): string => (error instanceof Error ? error.message : String(error));
