import type { JobExtra } from '../../core/job.js';

/** A task that is tried again, for which the owner has to attach its files anew. */
let tried: { agent: string; words: string[]; extra: JobExtra } | null = null;

const wordsOf = (task: string) => task.split(/\s+/).filter(Boolean);

export function triedAgain(agent?: string | null, task = '', extra?: JobExtra): void {
  tried = agent && extra ? { agent, words: wordsOf(task), extra } : null;
}

/** What it was started with. The owner may correct its words, but also write something else in their place. */
export function extraOfTried(agent: string, task: string): JobExtra {
  if (tried?.agent !== agent) return {};
  const now = new Set(wordsOf(task));
  const kept = tried.words.filter((word) => now.has(word)).length;
  return kept * 2 >= tried.words.length ? tried.extra : {};
}
