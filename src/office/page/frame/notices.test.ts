import { expect, test } from 'vitest';
import { fakeBack } from '../testing/fake_back.js';

const back = fakeBack();
const { S } = await import('../state/office.js');
const { notifyDone } = await import('./notices.js');

test.each([
  [{ hidden: false, focused: true }, true, 0],
  [{ hidden: false, focused: false }, true, 1],
  [{ hidden: true, focused: true }, true, 1],
  [{ hidden: true, focused: false }, false, 0],
])(
  'a finished result while the window is %o, notices %s: %i notice',
  ({ hidden, focused }, notify, notices) => {
    Object.defineProperty(document, 'hidden', { configurable: true, get: () => hidden });
    document.hasFocus = () => focused;
    S.settings.notify = notify;
    const before = back.asked('app.notify').length;
    notifyDone({ uid: 'a', id: '01', task: 'x'.repeat(300), files: [], text: '', at: 0 });
    expect(back.asked('app.notify').slice(before)).toEqual(
      Array.from({ length: notices }, () => ['Lead Responder finished', 'x'.repeat(120)]),
    );
  },
);
