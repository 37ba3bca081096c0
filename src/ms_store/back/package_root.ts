import { existsSync } from 'node:fs';
import { win32 } from 'node:path';
import { familyFromExe, validFamily } from '../core/family.js';
import { askWindows } from './tools.js';

interface Question {
  execPath: string;
  env: NodeJS.ProcessEnv;
  /** The package family that Windows has named at an earlier start. */
  remembered: unknown;
  exists?: (path: string) => boolean;
  ask?: (installFolder: string, env: NodeJS.ProcessEnv) => string;
}

export interface PackageRoot {
  family: string;
  /** The package's own folder, which other programs can see too. */
  root: string;
  /** Windows had to be asked. That takes seconds, so the answer should be saved. */
  asked?: true;
}

export function packageRoot(question: Question): PackageRoot | null {
  const { execPath, env, remembered, exists = existsSync, ask = askWindows } = question;
  const local = env.LOCALAPPDATA;
  if (!local) return null;
  const rootOf = (family: unknown): PackageRoot | null => {
    if (!validFamily(family)) return null;
    const folder = win32.join(local, 'Packages', family);
    return exists(folder) ? { family, root: win32.join(folder, 'LocalCache') } : null;
  };
  const known = rootOf(familyFromExe(execPath)) ?? rootOf(remembered);
  if (known) return known;
  try {
    const answer = rootOf(ask(win32.dirname(win32.dirname(execPath)), env));
    return answer && { ...answer, asked: true };
  } catch {
    return null;
  }
}
