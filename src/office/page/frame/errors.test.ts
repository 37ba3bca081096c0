import { expect, test } from 'vitest';
import { fakeBack } from '../testing/fake_back.js';

const back = fakeBack();
await import('./errors.js');

test('every error is logged in one line, but only real Error objects are reported with their text', () => {
  const error = new TypeError('no such desk');
  const at = {
    message: 'Uncaught TypeError: no such desk',
    filename: 'https://x/office/app.js',
    lineno: 7,
    colno: 3,
  };
  window.dispatchEvent(new ErrorEvent('error', { ...at, error }));
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'Dear Emma' }));

  expect(back.asked('app.log')).toEqual([
    ['Uncaught TypeError: no such desk @ app.js:7'],
    ['unhandled: Dear Emma'],
  ]);
  expect(back.asked('z48:errreport:error')).toEqual([
    [{ isError: true, name: 'TypeError', message: 'no such desk', stack: error.stack }],
    [{ isError: false }],
  ]);
});
