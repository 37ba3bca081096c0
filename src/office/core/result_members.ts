import type { InboxItem } from './state.js';

type Member =
  /** If two computers have changed it at the same time, sync keeps both versions of the result. */
  | 'work'
  /**
   * Written by the owner. Sync tells them if another computer's version replaces theirs, and the archive has to
   * include it (archive.ts).
   */
  | 'written'
  /** Everything else, such as counts and dates. */
  | 'noted';

/** How sync treats each member of a result. A new member needs a line here to compile. */
const MEMBERS: Readonly<Record<keyof InboxItem, Member>> = {
  uid: 'noted',
  id: 'noted',
  task: 'written',
  files: 'noted',
  text: 'work',
  at: 'noted',
  status: 'noted',
  error: 'noted',
  inTok: 'noted',
  outTok: 'noted',
  cost: 'noted',
  kind: 'noted',
  // When two computers save a new version of a model, both call it version 2. The thumbnail shows that they
  // differ.
  thumb: 'work',
  threadOf: 'noted',
  changeOf: 'noted',
  from: 'noted',
  turns: 'work',
  first: 'noted',
  edited: 'noted',
  sources: 'noted',
  checked: 'noted',
  rsNote: 'noted',
  rsHint: 'noted',
  kindNote: 'noted',
  pics: 'work',
  for3d: 'noted',
  model: 'work',
  version: 'noted',
  photos: 'work',
  spin: 'work',
  by: 'noted',
  draft: 'noted',
  studio: 'noted',
  out: 'work',
  biz: 'noted',
};

export const membersOfResult = (what: Member): string[] =>
  Object.entries(MEMBERS).flatMap(([name, member]) => (member === what ? [name] : []));
