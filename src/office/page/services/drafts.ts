import type { InboxItem } from '../../core/state.js';

/**
 * New models that the owner hasn't saved yet, by uid. They are neither in the Inbox nor in the saved office. If
 * the page closes, the back end deletes their folders.
 */
export const DRAFTS = new Map<string, InboxItem>();
