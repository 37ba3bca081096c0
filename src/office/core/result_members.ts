import type { InboxItem } from './state.js';

type Member =
  /** Where two computers changed it at once, both versions are kept. */
  | 'work'
  /** By the owner: they are told when another computer's takes its place, and the archive has to keep it (archive.ts). */
  | 'written'
  /** Counted or noted. */
  | 'noted';

/** A new member of a result doesn't compile without its line. */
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
  // A saved model tells by its picture that it isn't the other's: both call it version 2.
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
