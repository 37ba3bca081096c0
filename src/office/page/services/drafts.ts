import type { InboxItem } from '../../core/state.js';

/**
 * The owner's new models before their first save, by uid: in neither the Inbox nor the saved office. The back end
 * clears away the folders of those that a closed page left behind.
 */
export const DRAFTS = new Map<string, InboxItem>();
