import { expect, test } from 'vitest';
import { begin, progress } from './builds.js';

test('a build that is stopped says what Meshy was paid for', () => {
  const job = { agentId: 'a', name: 'Max', role: '', pic: '', task: 'A hare', show: false };
  const words = (jobId: string, kept?: true) => {
    const build = begin({ ...job, jobId });
    progress({ jobId, type: 'error', stopped: true, cost: 0.6, kept });
    return build.end?.words;
  };
  expect(words('1')).toBe('Stopped. Nothing was built.');
  expect(words('2', true)).toMatch(/^Stopped\. The figure from Meshy is paid for and kept/);
});
