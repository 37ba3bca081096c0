import type { JobExtra } from '../../core/job.js';

/** A failed task that was put back into the form, because the owner has to attach its files again. */
let tried: { agent: string; words: string[]; extra: JobExtra } | null = null;

const wordsOf = (task: string) => task.split(/\s+/).filter(Boolean);

export function triedAgain(agent?: string | null, task = '', extra?: JobExtra): void {
  tried = agent && extra ? { agent, words: wordsOf(task), extra } : null;
}

/**
 * Returns what the failed task was started with, if the form still holds that task. It counts as the same task
 * if at least half of its words are still there.
 */
export function extraOfTried(agent: string, task: string): JobExtra {
  if (tried?.agent !== agent) return {};
  const now = new Set(wordsOf(task));
  const kept = tried.words.filter((word) => now.has(word)).length;
  return kept * 2 >= tried.words.length ? tried.extra : {};
}
