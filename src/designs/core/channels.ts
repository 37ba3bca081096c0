import type { Result } from '../../base/core/result.js';

/** How often Library designs are placed, counted without a name. */
export interface DesignsCalls {
  get(): Result<{ share: boolean }>;
  set(to: { share: boolean }): Result<{ share: boolean }>;
  placed(id: string): Result<{ counted: boolean }>;
}
