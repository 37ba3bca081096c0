import type { ModuleContext } from '../../base/back/context.js';
import type { KeyName } from '../core/providers.js';

export interface AiContext extends Omit<ModuleContext, 'keyFor'> {
  /** Reads the saved key from the vault. Returns an empty string if there is none. */
  key(name: KeyName): string;
}
