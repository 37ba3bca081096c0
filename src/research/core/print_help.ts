import { CHIEF } from '../../office/core/desks.js';
import type { TeamEntry } from '../../office/core/state.js';
import { cutTo } from './clean.js';
import { MOST_ASKED } from './question.js';

/** Returns the id of the agent that answers print help. `ids` are in the order of the desks. */
export function printHelper(team: Record<string, TeamEntry>, ids: readonly string[]): string | undefined {
  const able = ids.filter((id) => team[id] && !team[id].t3d && !team[id].img);
  const byRole = (words: RegExp) => able.find((id) => words.test(team[id]!.role));
  return (
    byRole(/troubleshoot/i) ??
    byRole(/support|material/i) ??
    (able.includes(CHIEF) ? CHIEF : undefined) ??
    able[0]
  );
}

export interface PrintProblem {
  problem: string;
  /** Empty if the owner isn't sure. */
  printer: string;
  material: string;
}

export function printTask({ problem, printer, material }: PrintProblem): string {
  return (
    `3D printing problem: ${problem.slice(0, 1200)}` +
    (printer && `\nPrinter: ${printer}`) +
    (material && `\nMaterial: ${material}`)
  );
}

export function printQuestion({ problem, printer, material }: PrintProblem): string {
  // Leaves out "Other printer (300 × 300 mm)", which doesn't help a web search.
  const onPrinter = printer && !printer.startsWith('Other ') && ` on a ${printer}`;
  const around = `${onPrinter || ''}${material && ` with ${material}`}: most likely causes and step-by-step fixes for this 3D printing problem`;
  return cutTo(problem, MOST_ASKED - around.length) + around;
}
