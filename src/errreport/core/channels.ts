import type { Result } from '../../base/core/result.js';

interface ReportChoice {
  on: boolean;
  /** Empty once the choice is on the disk; until then the sentence that says why not. */
  unsaved: string;
}

export interface ErrreportCalls {
  get(): Result<ReportChoice>;
  set(choice: { on: boolean }): Result<ReportChoice>;
  /** An uncaught error of the page; `kept` is false while reports are off. */
  error(error: {
    isError: boolean;
    name?: string;
    message?: string;
    stack?: string;
  }): Result<{ kept: boolean }>;
}
