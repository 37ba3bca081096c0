import type { Result } from '../../base/core/result.js';

export interface ErrreportCalls {
  get(): Result<{ on: boolean }>;
  set(choice: { on: boolean }): Result<{ on: boolean }>;
  /** An uncaught error of the page; `kept` is false while reports are off. */
  error(error: {
    isError: boolean;
    name?: string;
    message?: string;
    stack?: string;
  }): Result<{ kept: boolean }>;
}
