import { uptime } from 'node:os';
import { PLAT } from '../../base/back/platform.js';
import { validFamily } from '../core/family.js';
import { parseSeconds, parseTaskState, taskKey } from '../core/startup_task.js';
import { powershell, regExe, runTool } from './tools.js';

/** If Pelmora starts this soon after the PC or the owner's sign-in, it was started by Windows. */
const QUIET_SECONDS = 120;
const TIME_LIMIT = 5000;

/** Prints the seconds since the owner signed in, judging by the programs that Windows starts at sign-in. */
const SINCE_SIGN_IN =
  '$session = (Get-Process -Id $PID).SessionId; ' +
  '$first = Get-Process -Name sihost, explorer -ErrorAction SilentlyContinue | ' +
  'Where-Object { $_.SessionId -eq $session -and $_.StartTime } | ' +
  'ForEach-Object { $_.StartTime.ToUniversalTime() } | Sort-Object | Select-Object -First 1; ' +
  'if ($first) { [int64][Math]::Floor(([DateTime]::UtcNow - $first).TotalSeconds) }';

interface QuietStart {
  quiet: boolean;
  /** For the log. */
  why: string;
}

interface Surroundings {
  platform?: string;
  upFor?: () => number;
  run?: typeof runTool;
  env?: NodeJS.ProcessEnv;
  timeLimit?: number;
}

/**
 * Whether Windows has started the Store build at sign-in, so its window should stay hidden. Windows can't pass an
 * argument to a Store build, so such a start looks as if the owner had clicked the icon. Never throws, and returns
 * within the time limit.
 */
export async function quietStart(family: string | null, around: Surroundings = {}): Promise<QuietStart> {
  const { timeLimit = TIME_LIMIT } = around;
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<QuietStart>((done) => {
    timer = setTimeout(() => done({ quiet: false, why: 'check too slow' }), timeLimit);
  });
  const judged = judgeStart(family, around, timeLimit).catch(() => ({ quiet: false, why: 'check failed' }));
  return Promise.race([judged, late]).finally(() => clearTimeout(timer));
}

async function judgeStart(
  family: string | null,
  around: Surroundings,
  timeLimit: number,
): Promise<QuietStart> {
  const { platform = PLAT, upFor = uptime, run = runTool, env = process.env } = around;
  const notQuiet = (why: string) => ({ quiet: false, why });
  if (platform !== 'win32') return notQuiet('not Windows');
  if (!validFamily(family)) return notQuiet('package family unknown');

  const registry = await run(regExe(env), ['query', taskKey(family), '/v', 'State'], 3000);
  const task = parseTaskState(registry ?? '');
  if (task === null) return notQuiet('startup task state unknown');
  if (!task) return notQuiet('startup task off');

  const up = upFor();
  if (up >= 0 && up <= QUIET_SECONDS) return { quiet: true, why: 'PC just started' };
  const output = await run(
    powershell(env),
    ['-NoProfile', '-NonInteractive', '-Command', SINCE_SIGN_IN],
    timeLimit,
  );
  const since = parseSeconds(output ?? '');
  if (since === null) return notQuiet('sign-in time unknown');
  return since <= QUIET_SECONDS ? { quiet: true, why: 'just signed in' } : notQuiet('not at sign-in');
}
