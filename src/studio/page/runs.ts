import { own } from './own.js';
import { STU } from './state.js';

const listeners = new Set<() => void>();
export const whenRunsChange = (redraw: () => void): void => void listeners.add(redraw);

export function runsChanged(): void {
  stuBtnSync();
  own.office.changed('active');
  for (const redraw of listeners) redraw();
}

export function listen(): void {
  plm.studio.onProgress(({ jobId, text }) => {
    const run = STU.jobs.get(jobId);
    if (!run) return;
    run.status = text;
    runsChanged();
  });
}

export function stopRun(id: string): void {
  const run = STU.jobs.get(id);
  if (!run) return;
  run.stopping = true;
  void plm.studio.stop(id);
  runsChanged();
}

/** Shows the number of running makers on the Studio's button in the header. */
export function stuBtnSync(): void {
  const dot = document.getElementById('studioDot');
  if (!dot) return;
  dot.textContent = STU.jobs.size > 0 ? String(STU.jobs.size) : '';
  dot.hidden = STU.jobs.size === 0;
}
