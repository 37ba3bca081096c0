import type { AgentRuntime, Point } from '../../core/job.js';
import { FIGURES } from './records.js';

type Bubble = [text: string, colour: string];

const NAVY = '#1f2d5c';
const CREAM = '#fff8ea';

export function bubbleOf(agent: AgentRuntime, clock: number): Bubble | undefined {
  if (agent.state === 'working') {
    const dots = 1 + (Math.floor(clock * 3 + agent.phase) % 3);
    return ['.'.repeat(dots).padEnd(3), '#8a5a12'];
  }
  if (agent.state === 'delivering') return agent.pause > 0 ? ['✓', '#2f8f3a'] : ['▣', '#1f4fa0'];
  if (agent.state === 'returning') return undefined;
  if (agent.errorUntil > performance.now()) return ['!', '#c0392b'];
  return agent.queue.length ? [`+${agent.queue.length}`, NAVY] : undefined;
}

/** The point above a seated agent's head that the bubble's tip touches. */
export function bubbleSpot(agent: AgentRuntime): Point {
  const { head } = FIGURES[agent.id];
  return [Math.round((head[0] + head[2]) / 2), head[1] - 4];
}

export function drawBubble(g: CanvasRenderingContext2D, [x, y]: Point, [text, colour]: Bubble): void {
  g.font = 'bold 16px monospace';
  g.textAlign = 'center';
  g.textBaseline = 'middle';
  const w = Math.max(22, Math.ceil(g.measureText(text).width) + 12);
  const h = 20;
  const left = Math.round(x - w / 2);

  g.fillStyle = CREAM;
  g.strokeStyle = NAVY;
  g.lineWidth = 2;
  g.beginPath();
  g.roundRect(left, y - h, w, h, 6);
  g.fill();
  g.stroke();

  g.beginPath();
  g.moveTo(x - 4, y);
  g.lineTo(x, y + 5);
  g.lineTo(x + 4, y);
  g.stroke();
  // Fill the tip, which also hides the border between it and the box.
  g.beginPath();
  g.moveTo(x - 4, y - 1);
  g.lineTo(x, y + 4);
  g.lineTo(x + 4, y - 1);
  g.fill();

  g.fillStyle = colour;
  // Draw dots as squares: a font's dots would be too small to see in a small window.
  if (text.startsWith('.'))
    for (let i = 0; i < text.trim().length; i++) g.fillRect(x - 9 + i * 7, y - 12, 4, 4);
  else g.fillText(text, x, y - h / 2 + 1);
}
