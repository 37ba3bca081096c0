import { CHIEF } from '../../core/desks.js';
import type { AgentRuntime, Point } from '../../core/job.js';
import type { Box } from '../../core/people.js';
import { SPRITES, type Sheet, type SheetName } from '../../core/sprites.js';
import { HIRES } from '../../core/templates/index.js';
import { IMG, isMan, pictureKey } from './pictures.js';
import { A, FIGURES } from './records.js';
import { waves } from './walking.js';

/** Height of every walking figure in map pixels, whatever the size of its pictures. */
export const WALK_H = 62;

const TYPING = [0, 1, 2, 1, 0, 0, 1, 1];
const HIRE_TYPING = [0, 1, 0, 0, 1, 0];
const HOPS = [0, 0, 0, 0, -1, -2, -3, -2, -1, 0];

const beat = (list: number[], time: number): number => list[Math.floor(time) % list.length];

/**
 * Seconds between head movements of idle agents. All heads move in the same frame, because each repaint costs
 * power.
 */
const BREATH = 2.5;
/** Seconds between two hops of the mascot. */
const HOP_EVERY = 10;

/** How many map pixels an agent's head is lowered now. It moves fast while they work and slowly at rest. */
export function bobOf(id: string, clock: number): number {
  const { state, phase } = A[id];
  if (state !== 'working') return (Math.floor(clock / BREATH) + Math.floor(phase)) % 5 === 0 ? 1 : 0;
  return HIRES[id] ? beat(HIRE_TYPING, clock * 6 + phase) : beat(TYPING, clock * 7 + phase);
}

const hopTime = (clock: number): number => Math.floor((clock % HOP_EVERY) * 6);
export const hopOf = (clock: number): number => HOPS[hopTime(clock)] ?? 0;
export const isHopping = (clock: number): boolean => hopTime(clock) < HOPS.length;

export function drawSeated(g: CanvasRenderingContext2D, id: string, bob: number): void {
  const hire = HIRES[id];
  if (!hire) {
    drawCutOut(g, pictureKey(id), id, bob, 0);
    return;
  }
  const seat = IMG[`${id}_seat`];
  if (seat) g.drawImage(seat, Math.round(hire.sprite[0] - seat.width / 2), hire.sprite[1] + bob);
  const front = frontPicture(id);
  if (front) g.drawImage(front.picture, ...front.at);
}

/** The desk front that is drawn over a hire: their own, or that of the second desk in Office 04. */
function frontPicture(id: string): { picture: HTMLImageElement; at: Point } | undefined {
  const hire = HIRES[id];
  const picture = hire && (hire.front ? IMG[`${id}_front`] : IMG.hire_front);
  return picture && { picture, at: hire.front?.at ?? [849, 117] };
}

/** The part of the map that a hire's desk front covers. */
export function frontOf(id: string): Box | undefined {
  const front = frontPicture(id);
  if (!front) return undefined;
  const [x, y] = front.at;
  return [x, y, x + front.picture.width, y + front.picture.height];
}

export function drawMascot(g: CanvasRenderingContext2D, hop: number): void {
  drawCutOut(g, 'mascot', 'mascot', hop, hop);
}

function drawCutOut(
  g: CanvasRenderingContext2D,
  picture: string,
  place: string,
  headDy: number,
  bodyDy: number,
): void {
  const { x, y, cut } = FIGURES[place];
  const body = IMG[`${picture}_body`];
  const head = IMG[`${picture}_head`];
  if (body) g.drawImage(body, x, y + cut + bodyDy);
  if (head) g.drawImage(head, x, y + headDy);
}

/** Number of pictures in one walk cycle. */
export const STEPS = 4;

/** Draws a walking agent with their feet at 0, 0. */
export function drawFigure(g: CanvasRenderingContext2D, agent: AgentRuntime, step: number): void {
  g.fillStyle = 'rgba(0, 0, 0, 0.22)';
  g.beginPath();
  g.ellipse(0, 0, 13, 4, 0, 0, Math.PI * 2);
  g.fill();

  const { figure, lift, mirror } = poseOf(agent, step);
  if (!figure) return;
  g.save();
  g.translate(0, -lift);
  if (mirror) g.scale(-1, 1);
  g.drawImage(figure, -Math.floor(figure.width / 2), -figure.height);
  g.restore();
}

interface Pose {
  figure: HTMLCanvasElement | undefined;
  lift: number;
  mirror: boolean;
}

function poseOf(agent: AgentRuntime, step: number): Pose {
  const left = agent.dir === 'left';

  if (agent.pause > 0 && agent.state === 'delivering') {
    const hand = sheetFor(agent.id, 'hand');
    if (hand)
      return {
        figure: frameOf(agent.id, 'hand', hand, waves(agent) ? 1 : 0),
        lift: 0,
        mirror: (agent.aside ?? 0) > 0,
      };
  }

  const name = agent.dir === 'up' || agent.dir === 'down' ? (`walk_${agent.dir}` as const) : 'walk_right';
  const sheet = sheetFor(agent.id, name);
  if (sheet) {
    const lift = sheet.frames === 1 ? step % 2 : 0;
    return { figure: frameOf(agent.id, name, sheet, step % sheet.frames), lift, mirror: left };
  }

  const leg = step === 1 ? 'a' : step === 3 ? 'b' : '';
  const standing = `agent_${pictureKey(agent.id)}`;
  const legKey = `step_${pictureKey(agent.id)}_${leg}`;
  return { figure: standingFigure(leg && IMG[legKey] ? legKey : standing), lift: step % 2, mirror: left };
}

function sheetFor(id: string, name: SheetName): Sheet | undefined {
  if (id === CHIEF && isMan()) return undefined;
  return IMG[`sp_${id}_${name}`] && SPRITES[id]?.[name];
}

function frameOf(id: string, name: SheetName, sheet: Sheet, frame: number): HTMLCanvasElement {
  const scale = WALK_H / sheet.figure_h;
  const size = [Math.round(sheet.fw * scale), Math.round(sheet.fh * scale)] as const;
  return prescaled(`sp_${id}_${name}`, size, [frame * sheet.fw, sheet.fw, sheet.fh]);
}

function standingFigure(key: string): HTMLCanvasElement | undefined {
  const img = IMG[key];
  if (!img) return undefined;
  return prescaled(key, [Math.round((img.width * WALK_H) / img.height), WALK_H], [0, img.width, img.height]);
}

const scaled = new Map<string, HTMLCanvasElement>();

/**
 * Returns a picture at its final size, from a cache. Scaling it at every draw would make the pixel art shimmer
 * while it moves.
 */
function prescaled(
  key: string,
  [w, h]: readonly [number, number],
  [sx, sw, sh]: readonly [number, number, number],
): HTMLCanvasElement {
  const name = `${key} ${sx} ${w} ${h}`;
  const known = scaled.get(name);
  if (known) return known;
  const canvas = document.createElement('canvas');
  canvas.width = w;
  canvas.height = h;
  const g = canvas.getContext('2d')!;
  g.imageSmoothingEnabled = false;
  g.drawImage(IMG[key], sx, 0, sw, sh, 0, 0, w, h);
  scaled.set(name, canvas);
  return canvas;
}
