import { esc } from '../../base/page/dom.js';
import { own } from './own.js';
import { signSvg } from './signs.js';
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

/** How many run, on the Studio's button in the header. */
export function stuBtnSync(): void {
  const dot = document.getElementById('studioDot');
  if (!dot) return;
  dot.textContent = STU.jobs.size > 0 ? String(STU.jobs.size) : '';
  dot.hidden = STU.jobs.size === 0;
}

/** The rows at the top of Working now. */
export function stuActiveHtml(): string {
  return [...STU.jobs]
    .map(
      ([id, { d, status, stopping }]) => `
    <div class="card working-row">
      <span class="stu-sign ${d.group}">${signSvg(d.icon)}</span>
      <div class="grow">
        <div class="working-head"><strong>3D Studio</strong><span class="tag warn">Making</span></div>
        <p class="working-task">${esc(`${d.title} · ${status}`)}</p>
        <div class="row">
          <button type="button" class="btn small" data-studio-show="${id}">Show</button>
          <button type="button" class="btn small" data-studio-stop="${id}"${stopping ? ' disabled' : ''}>${stopping ? 'Stopping…' : 'Stop'}</button>
        </div>
      </div>
    </div>`,
    )
    .join('');
}
