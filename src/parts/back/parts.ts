import type { ModuleContext } from '../../base/back/context.js';
import { registerNewModels } from './new_model.js';
import { registerUsage } from './usage.js';

export function register(ctx: ModuleContext): void {
  registerNewModels(ctx);
  registerUsage(ctx);
}
