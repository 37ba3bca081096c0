import { sysText } from '../../../base/core/system_words.js';
import type { EngineState } from '../../../engine/core/channels.js';

type Status = Partial<EngineState> & { found?: boolean; engine?: EngineState };

interface EngineLook {
  text: string;
  error: boolean;
  /** Label of the set-up button, or '' for no button. */
  button: string;
  /** Progress in percent, or null for no progress bar. */
  bar: number | null;
}

const BUSY = ['downloading', 'checking', 'unpacking'];

/** How Settings shows the 3D engine. `status` is the answer of `t3d.status()` or the state in a progress event. */
export function engineLook(status: Status, dir?: string): EngineLook {
  const engine = status.engine ?? status;
  const state = engine.state ?? '';
  const failing = state === 'failing';
  const ready = (status.found === true && !failing) || state === 'ready';
  const busy = !ready && BUSY.includes(state);
  const pct = engine.pct ?? 0;
  return {
    text: ready
      ? `3D engine: ready. Models are saved in ${dir || sysText`Documents\\Pelmora\\Models`}.`
      : words(engine, pct),
    error: !ready && (failing || state === 'error'),
    button: ready || busy ? '' : state === 'error' ? 'Try again' : 'Set up the 3D engine now',
    bar: !busy ? null : state === 'downloading' ? pct : 100,
  };
}

function words(engine: Partial<EngineState>, pct: number): string {
  const setting = 'Setting up the 3D engine:';
  switch (engine.state) {
    case 'downloading': {
      const size = engine.mb == null ? '' : ` (${engine.mb} of ${engine.total} MB)`;
      return `${setting} ${pct}%${size}. You can keep working.`;
    }
    case 'checking':
      return `${setting} checking the download…`;
    case 'unpacking':
      return `${setting} almost ready…`;
    case 'failing':
      return "The 3D engine doesn't start: some of its files may be damaged, or taken by an antivirus. You can set it up again (one download of about 400 MB).";
    case 'error':
      return `The 3D engine couldn't be set up: ${engine.error ?? ''}`;
    default:
      return `The 3D engine sets itself up the first time you use 3D (one time, about ${engine.size ?? 400} MB). You can also set it up now.`;
  }
}
