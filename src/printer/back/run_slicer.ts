import { spawn } from 'node:child_process';
import { PLAT } from '../../base/back/platform.js';
import { programEnv } from '../../base/back/program_env.js';
import { workLimit } from '../../base/back/work_limit.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

/** PrusaSlicer quits at once if the owner's language isn't installed on their Linux. C.UTF-8 always is. */
const LANGUAGE = PLAT === 'linux' ? { LC_ALL: 'C.UTF-8' } : {};

/** What a Flatpak needs to find its installation and the owner's session, and some slicers to draw a preview picture. */
const SESSION = 'XDG_[A-Z_]+|FLATPAK_[A-Z_]+|DBUS_SESSION_BUS_ADDRESS|(?:WAYLAND_)?DISPLAY|XAUTHORITY';

export const slicingStopped = () => new UserError('Slicing was stopped.', { code: 'ABORT' });

/** Runs a slicer to its end, and returns its exit code and what it printed. Stop ends it, and this throws. */
export async function runSlicer(
  exe: string,
  args: readonly string[],
  dir: string,
  signal: AbortSignal,
  onPercent: (percent: number) => void,
): Promise<{ code: number | null; output: string }> {
  signal.throwIfAborted();
  const child = spawn(exe, args, {
    cwd: dir,
    env: { ...programEnv(process.env, SESSION), ...LANGUAGE },
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const kill = () => {
    child.kill('SIGKILL');
    // If the owner starts the slicer with a script, only the script is killed. The slicer keeps these streams open.
    child.stdout.destroy();
    child.stderr.destroy();
  };
  signal.addEventListener('abort', kill);
  let tooLong = false;
  const timer = workLimit(() => {
    tooLong = true;
    kill();
  }, LIM.sliceMs);
  let output = '';
  let furthest = 0;
  for (const stream of [child.stdout, child.stderr])
    stream.setEncoding('utf8').on('data', (piece: string) => {
      if (output.length < LIM.log) output += piece;
      const percent = Math.min(100, Math.max(0, ...percentsIn(piece)));
      if (percent <= furthest) return;
      furthest = percent;
      onPercent(percent);
    });
  try {
    const code = await new Promise<number | null>((done, fail) => {
      child.on('error', () => fail(new UserError("The slicer couldn't be started.")));
      child.on('close', done);
    });
    if (tooLong)
      throw new UserError('Slicing took too long and was stopped. Try Fast quality, or a smaller model.');
    if (signal.aborted) throw slicingStopped();
    return { code, output };
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', kill);
  }
}

/** PrusaSlicer writes "45 => Making infill", others "45%". */
function percentsIn(text: string): number[] {
  return [...text.matchAll(/^ *(\d{1,3}) *=>|\b(\d{1,3}) *%/gm)].map(([, step, percent]) =>
    Number(step ?? percent),
  );
}
