import { uptime } from 'node:os';
import { PLAT } from '../../base/back/platform.js';
import { validFamily } from '../core/family.js';
import { parseSeconds, parseTaskState, taskKey } from '../core/startup_task.js';
import { powershell, regExe, runTool } from './tools.js';

/** A start this soon after the PC's start or the owner's sign-in was Windows' doing. */
const QUIET_SECONDS = 120;
const TIME_LIMIT = 5000;

/** Seconds since this sign-in began, from the programs that Windows starts with it. */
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
 * Whether Windows started the Store build at sign-in: its startup task can't pass an argument, so such a start
 * looks like a click on the tile. Never throws and answers within the time limit.
 */
export async function quietStart(family: string | null, around: Surroundings = {}): Promise<QuietStart> {
  const { timeLimit = TIME_LIMIT } = around;
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<QuietStart>((done) => {
    timer = setTimeout(() => done({ quiet: false, why: 'check too slow' }), timeLimit);
  });
  const looked = look(family, around, timeLimit).catch(() => ({ quiet: false, why: 'check failed' }));
  return Promise.race([looked, late]).finally(() => clearTimeout(timer));
}

async function look(family: string | null, around: Surroundings, timeLimit: number): Promise<QuietStart> {
  const { platform = PLAT, upFor = uptime, run = runTool, env = process.env } = around;
  const no = (why: string) => ({ quiet: false, why });
  if (platform !== 'win32') return no('not Windows');
  if (!validFamily(family)) return no('package family unknown');

  const registry = await run(regExe(env), ['query', taskKey(family), '/v', 'State'], 3000);
  const task = parseTaskState(registry ?? '');
  if (task === null) return no('startup task state unknown');
  if (!task) return no('startup task off');

  const up = upFor();
  if (up >= 0 && up <= QUIET_SECONDS) return { quiet: true, why: 'PC just started' };
  const told = await run(
    powershell(env),
    ['-NoProfile', '-NonInteractive', '-Command', SINCE_SIGN_IN],
    timeLimit,
  );
  const since = parseSeconds(told ?? '');
  if (since === null) return no('sign-in time unknown');
  return since <= QUIET_SECONDS ? { quiet: true, why: 'just signed in' } : no('not at sign-in');
}
