import type { ModuleContext } from '../../base/back/context.js';
import type { KeyName } from '../core/providers.js';

/** What the AI services use of the shell. */
export interface AiContext extends ModuleContext {
  /** The saved key, read from the vault at this moment; empty when there is none. */
  key(name: KeyName): string;
  /** Logs the failure and gives the owner's sentence for it. */
  userErr(tag: string, error: unknown, fallback?: string, folder?: string): string;
  /** The sentence for a file-system failure, or null when it is none. */
  fsPlain(error: unknown, folder?: string): string | null;
  /** A folder under Documents as the owner sees it. */
  userPath(parts: string | string[]): string;
  /** The browser name that outgoing requests carry. */
  userAgent(): string;
  /** The real path when it lies inside the root, else null. */
  inDir(root: string, path: unknown): string | null;
}
