import { Matrix4, Vector3 } from 'three';
import type { Vec } from '../../../editor/core/contract.js';
import { onTheWay, type ViewMotion } from '../../core/motion_preview.js';
import type { Part } from '../../core/parts.js';
import { middleOf, sizeOf, together } from '../../core/place.js';
import { redraw, redrawNow, workshop, told } from '../state.js';
import { about } from '../view/gizmo.js';
import { stage } from '../view/view.js';
import { figureId, now, preset } from './picked.js';

/** The moments of a clip that say most. */
const CLIP_POSES = {
  wave: ['wave', 'relaxed', 'wave'],
  walk: ['walk', 'standing', 'walk'],
  run: ['run', 'standing', 'run'],
  dance: ['hero', 'wave', 'hips'],
};

/** One of its own for each preview: whoever waits for something looks whether it is still theirs. */
let playing: object | null = null;

export const isPlaying = () => playing !== null;
export const canPreview = () => !['still', 'cloth'].includes(preset().request.kind);

export function endPreview(): void {
  if (!playing) return;
  playing = null;
  workshop.rehearsal = null;
  stage().restore();
  redraw();
}

/** A first look in the view: parts move there as they will, figures take the poses one after the other. */
export function play(): void {
  if (playing) return endPreview();
  const { request, figure } = preset();
  if (figure) void playPoses(request.kind === 'clip' ? CLIP_POSES[request.clip!] : now.keys);
  else playParts((request.kind === 'logo' ? request.motion : 'drop') as ViewMotion);
}

function playParts(way: ViewMotion): void {
  const parts = workshop.editing!.parts.filter(({ record }) => record.kind !== 'hole');
  const box = together(parts.map(({ record }) => record));
  if (!box) return;
  const middle = middleOf(box);
  const size = Math.hypot(...sizeOf(box));
  const began = performance.now();
  const mine = (playing = {});
  const frame = () => {
    if (playing !== mine) return;
    const t = (performance.now() - began) / 1000 / Math.min(4, now.seconds);
    if (t >= 1 || workshop.editing?.busy) return endPreview();
    parts.forEach(({ id, record }, i) => {
      const own = middleOf(record);
      const out = own.map((v, k) => v - middle[k]) as unknown as Vec;
      const { move, turn } = onTheWay(way, t, { i, of: parts.length, out }, size, now.more.from);
      const turned = about(new Vector3(...own), new Matrix4().makeRotationZ((turn * Math.PI) / 180));
      stage().preview([id], new Matrix4().makeTranslation(...move).multiply(turned));
    });
    requestAnimationFrame(frame);
  };
  requestAnimationFrame(frame);
  redraw();
}

async function playPoses(poses: readonly string[]): Promise<void> {
  const id = figureId();
  if (!id) return;
  const mine = (playing = {});
  const known = new Map<string, readonly Part[]>();
  for (const pose of poses) {
    if (pose !== 'current' && !known.has(pose)) {
      const answer = await workshop.editing!.rehearse([{ op: 'pose', id, pose }]);
      if (playing !== mine) return;
      if (!answer.ok) {
        told(answer);
        break;
      }
      known.set(pose, answer.parts);
    }
    workshop.rehearsal = known.get(pose) ?? null;
    redrawNow();
    await new Promise((next) => setTimeout(next, 1200));
    if (playing !== mine) return;
  }
  endPreview();
}
