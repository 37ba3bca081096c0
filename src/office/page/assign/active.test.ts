import { beforeEach, expect, test, vi } from 'vitest';
import type { RunningJob } from '../../core/job.js';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

vi.useFakeTimers();
officeHtml();
fakeBack();
const stopJob = vi.fn();
provide({ stopJob });
const { A } = await import('../room/agents.js');
const { renderActive, working } = await import('./active.js');
await import('../frame/note.js');

const buttons = () => [...working.querySelectorAll('button')];
const labels = () => buttons().map((button) => button.textContent);
const state = () => working.querySelector('.tag')?.textContent;

beforeEach(() => {
  const job: RunningJob = { task: 'Write to Ann', files: [], started: Date.now(), aiId: 'job1' };
  Object.assign(A['02']!, { state: 'working', job, queue: [] });
  renderActive();
});

test('a job that is being stopped shows that until it has ended', () => {
  buttons()[0]!.click();
  expect(stopJob).toHaveBeenCalledWith('02');
  vi.advanceTimersByTime(7000);
  renderActive();
  expect([state(), labels(), buttons()[0]!.disabled]).toEqual(['Thinking', ['Stopping…'], true]);

  Object.assign(A['02']!, { state: 'idle', job: null });
  renderActive();
  expect(working.textContent).toContain('Nobody is working on anything yet.');
  Object.assign(A['02']!, { state: 'working', job: { task: 'Next', files: [], started: 0, aiId: 'job1' } });
  renderActive();
  expect(labels()).toEqual(['Stop']);
});

test('redrawing without changes keeps the same button element', () => {
  const [stop] = buttons();
  vi.advanceTimersByTime(3000);
  renderActive();
  expect(buttons()[0]).toBe(stop);
});

test("canceling the queue keeps the running job, and calls the other jobs' calledOff()", () => {
  const note = vi.spyOn(office, 'note');
  const calledOff = vi.fn();
  A['02']!.queue = [{ task: 'Later', files: [], calledOff }];
  renderActive();
  buttons()
    .find(({ textContent }) => textContent === 'Cancel queued')!
    .click();
  expect(A['02']).toMatchObject({ state: 'working', queue: [] });
  expect(calledOff).toHaveBeenCalledOnce();
  expect(note).toHaveBeenCalledWith(expect.stringMatching(/^Canceled 1 queued task for /));
});
