import { expect, test } from 'vitest';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';
import { reviewDue } from './review_due.js';

const DAY = 86_400_000;
const NOW = 100 * DAY;
const week = { first: NOW - 7 * DAY, delivered: 5 };
const fresh = { done: false, asked: 0, at: 0 };

test.each([
  [true, 'after a week of use', week, fresh],
  [false, 'within the first week', { ...week, first: week.first + 1 }, fresh],
  [false, 'with only four results', { ...week, delivered: 4 }, fresh],
  [false, 'when feedback was sent', week, { ...fresh, done: true }],
  [false, 'six days after "Not now"', week, { ...fresh, asked: 1, at: NOW - 6 * DAY }],
  [true, 'a week after "Not now"', week, { ...fresh, asked: 1, at: NOW - 7 * DAY }],
  [false, 'after the second time', week, { ...fresh, asked: 2, at: NOW - 50 * DAY }],
])('the check-in is due: %s, %s', (due, _when, stats, review) => {
  expect(reviewDue({ stats, review }, NOW)).toBe(due);
});

test('the check-in makes sync wait only once something is entered: it may open with nobody there', async () => {
  officeHtml();
  fakeBack({});
  const { S } = await import('../state/office.js');
  await import('../state/sync_swap.js');
  await import('./review.js');
  provide({ filesWaiting: () => false });
  S.stats = week;
  office.checkReview();
  const box = document.querySelector('#reviewBox')!;
  expect(box.checkVisibility()).toBe(true);
  expect(PLM_SYNC.busy()).toBe(false);
  box.querySelector('textarea')!.value = 'It saves me an hour a day.';
  expect(PLM_SYNC.busy()).toBe(true);
});
