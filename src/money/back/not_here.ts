import { existsSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { sysText } from '../../base/core/system_words.js';

/**
 * Returns the error for a 3D file that isn't on this computer. `way`: what the seller can do if sync doesn't bring it.
 */
export const notHere = (way: string): PlainError =>
  new PlainError(
    sysText`Its 3D file isn't on this PC. If another computer made it, it comes within a few minutes. Else ${way}.`,
  );

/**
 * Like `inModels`, but throws if the file is missing. Sync may bring a product before its file, and a file may have
 * been deleted.
 */
export const presentIn =
  (inModels: ModuleContext['inModels']): ModuleContext['inModels'] =>
  (path) => {
    const file = inModels(path);
    if (file && !existsSync(file)) throw notHere('pick it again under Products');
    return file;
  };
