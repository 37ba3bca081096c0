import type { ModuleContext } from '../../base/back/context.js';
import type { KeyName } from '../core/providers.js';

export interface AiContext extends Omit<ModuleContext, 'keyFor'> {
  /** The saved key, read from the vault at this moment; empty when there is none. */
  key(name: KeyName): string;
}
