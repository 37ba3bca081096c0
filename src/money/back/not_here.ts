import { existsSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { sysText } from '../../base/core/system_words.js';

/** `way`: what helps when it doesn't come. */
export const notHere = (way: string): PlainError =>
  new PlainError(
    sysText`Its 3D file isn't on this PC. If another computer made it, it comes within a few minutes. Else ${way}.`,
  );

/** Models that orders are made from: a product may have arrived before its file, or outlived it. */
export const presentIn =
  (inModels: ModuleContext['inModels']): ModuleContext['inModels'] =>
  (path) => {
    const file = inModels(path);
    if (file && !existsSync(file)) throw notHere('pick it again under Products');
    return file;
  };
