import { defaults } from '../../src/office/core/defaults.js';

const WORDS =
  'We print every planter to order, and "small" changes are free: size, colour or a name on the side.\n';

/** Returns an office's saved state with about this many bytes: long results, each with a small picture. */
export function bigOffice(results: number, bytes: number): string {
  const each = bytes / results;
  const thumb = `data:image/jpeg;base64,${'Q'.repeat(Math.round(each * 0.4))}`;
  const text = WORDS.repeat(Math.ceil((each * 0.6) / WORDS.length));
  const state = defaults(Date.now());
  state.settings.setupDone = true;
  state.inbox = Array.from({ length: results }, (_, i) => ({
    uid: `bench${i}`,
    id: '01',
    task: 'Write the long version.',
    files: [],
    text,
    thumb,
    at: Date.now() - i * 1000,
    // A few results still need the owner's approval.
    status: i < 10 ? ('new' as const) : ('approved' as const),
  }));
  return JSON.stringify(state);
}
