import type { Result } from '../../base/core/result.js';

interface ReportChoice {
  on: boolean;
  /** Why the choice isn't saved yet, as a message for the owner. Empty if it is saved. */
  unsaved: string;
}

export interface ErrreportCalls {
  get(): Result<ReportChoice>;
  set(choice: { on: boolean }): Result<ReportChoice>;
  /** Reports an uncaught error of the page. `kept` is false while reports are off. */
  error(error: {
    isError: boolean;
    name?: string;
    message?: string;
    stack?: string;
  }): Result<{ kept: boolean }>;
}
