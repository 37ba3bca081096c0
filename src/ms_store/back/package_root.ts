import { existsSync } from 'node:fs';
import { win32 } from 'node:path';
import { familyFromExe, validFamily } from '../core/family.js';
import { askWindows } from './tools.js';

interface Question {
  execPath: string;
  env: NodeJS.ProcessEnv;
  /** The family that Windows named at an earlier start. */
  remembered: unknown;
  exists?: (path: string) => boolean;
  ask?: (installFolder: string, env: NodeJS.ProcessEnv) => string;
}

export interface PackageRoot {
  family: string;
  /** The package's own folder that every program sees. */
  root: string;
  /** Only Windows knew, which takes seconds. */
  asked?: true;
}

export function packageRoot(question: Question): PackageRoot | null {
  const { execPath, env, remembered, exists = existsSync, ask = askWindows } = question;
  const local = env.LOCALAPPDATA;
  if (!local) return null;
  const found = (family: unknown): PackageRoot | null => {
    if (!validFamily(family)) return null;
    const folder = win32.join(local, 'Packages', family);
    return exists(folder) ? { family, root: win32.join(folder, 'LocalCache') } : null;
  };
  const known = found(familyFromExe(execPath)) ?? found(remembered);
  if (known) return known;
  try {
    const told = found(ask(win32.dirname(win32.dirname(execPath)), env));
    return told && { ...told, asked: true };
  } catch {
    return null;
  }
}
