import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { S, save } from '../state/office.js';

const restoredSchedules = () => S.schedules.filter(({ restored }) => restored);

function headline(): string {
  const n = restoredSchedules().length;
  return n === 1 ? 'A scheduled job came with your backup' : `${n} scheduled jobs came with your backup`;
}

/**
 * Tells the owner about schedules that came with a backup. They don't run until the owner agrees, so this
 * message comes at every start until then.
 */
export function tellRestored(): void {
  if (restoredSchedules().length === 0) return;
  office.toast(
    headline(),
    [
      { label: 'Take a look', go: 'schedule' },
      { label: 'Later', go: 'close' },
    ],
    'Nothing runs before you say yes.',
  );
}

/** The question above the list of schedules: may the restored ones run? */
export function restoredQuestion(): Drawn {
  const n = restoredSchedules().length;
  if (n === 0) return null;
  return el(
    'section.card.stack',
    el('h3', headline()),
    el(
      'p',
      n === 1
        ? 'It runs once you say yes, and uses your AI account. Not yours, or no longer needed? Delete it below.'
        : 'They run once you say yes, and use your AI account. Delete below what you no longer need.',
    ),
    el('div.row', press(n === 1 ? 'Yes, let it run' : 'Yes, let them run', letRun, 'primary')),
  );
}

function letRun(): void {
  for (const schedule of restoredSchedules()) delete schedule.restored;
  save();
  changed('schedules');
}
