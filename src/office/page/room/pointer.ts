import { fill, h, $ } from '../../../base/page/dom.js';
import type { AgentRuntime } from '../../core/job.js';
import { MAP_H, MAP_W } from '../../core/routes.js';
import { office } from '../actions.js';
import { S } from '../state/office.js';
import { WALK_H } from './figures.js';
import { A, FIGURES, IDS } from './records.js';

const DOING: Record<AgentRuntime['state'], string> = {
  idle: 'At their desk',
  working: 'Working on a task',
  delivering: 'Bringing work to you',
  returning: 'Heading back',
};

/** The agent under a point of the map. */
export function hit(x: number, y: number): string | undefined {
  return IDS.find((id) => {
    const { path, pos } = A[id];
    if (path) return Math.abs(x - pos[0]) <= 16 && y >= pos[1] - WALK_H && y <= pos[1];
    const [x0, y0, x1, y1] = FIGURES[id].figure;
    return x >= x0 - 4 && x <= x1 + 4 && y >= y0 - 4 && y <= y1 + 4;
  });
}

/**
 * Shows a tooltip for the agent under the pointer, and chooses them on a click. `stepAll` first updates all
 * positions, because agents move on between two frames.
 */
export function watchPointer(map: HTMLCanvasElement, stepAll: () => void): void {
  const tip = $('#mapTip');
  const under = (event: MouseEvent) => {
    stepAll();
    const shown = map.getBoundingClientRect();
    return hit(
      ((event.clientX - shown.left) / shown.width) * MAP_W,
      ((event.clientY - shown.top) / shown.height) * MAP_H,
    );
  };

  map.addEventListener('mousemove', (event) => {
    const id = under(event);
    map.style.cursor = id ? 'pointer' : '';
    tip.hidden = !id;
    if (!id) return;
    const { state, queue } = A[id];
    const waiting = queue.length ? ` · ${queue.length} queued` : '';
    fill(tip, h('b', `${id} · ${S.team[id].name}`), h('br'), DOING[state] + waiting);
    placeBeside(tip, event);
  });
  map.addEventListener('mouseleave', () => (tip.hidden = true));
  map.addEventListener('click', (event) => {
    const id = under(event);
    if (id) office.chooseAgent(id);
  });
}

/** Puts the tooltip beside the pointer, but inside the map. */
function placeBeside(tip: HTMLElement, event: MouseEvent): void {
  const room = tip.offsetParent!.getBoundingClientRect();
  const x = Math.min(event.clientX - room.left + 14, room.width - tip.offsetWidth);
  const y = Math.min(event.clientY - room.top + 10, room.height - tip.offsetHeight);
  tip.style.left = `${Math.max(0, x)}px`;
  tip.style.top = `${Math.max(0, y)}px`;
}
