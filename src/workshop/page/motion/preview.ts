import { Matrix4, Vector3 } from 'three';
import type { Vec } from '../../../editor/core/contract.js';
import { positionAt, type ViewMotion } from '../../core/motion_preview.js';
import type { Part } from '../../core/parts.js';
import { middleOf, sizeOf, boundsOfAll } from '../../core/geometry.js';
import { redraw, redrawNow, workshop, showResult } from '../state.js';
import { aroundPoint } from '../view/gizmo.js';
import { stage } from '../view/view.js';
import { figureId, filmChoices, preset } from './picked.js';

/** The poses that a clip is previewed with. */
const CLIP_POSES = {
  wave: ['wave', 'relaxed', 'wave'],
  walk: ['walk', 'standing', 'walk'],
  run: ['run', 'standing', 'run'],
  dance: ['hero', 'wave', 'hips'],
};

/** A new object for each preview. After each wait, a preview compares it to find out whether it was ended. */
let currentPreview: object | null = null;

export const isPlaying = () => currentPreview !== null;
export const canPreview = () => !['still', 'cloth'].includes(preset().request.kind);

export function endPreview(): void {
  if (!currentPreview) return;
  currentPreview = null;
  workshop.posePreview = null;
  stage().restore();
  redraw();
}

/** Previews the video in the view: parts move, and figures take one pose after the other. */
export function play(): void {
  if (currentPreview) return endPreview();
  const { request, figure } = preset();
  if (figure) void playPoses(request.kind === 'clip' ? CLIP_POSES[request.clip!] : filmChoices.keys);
  else playParts((request.kind === 'logo' ? request.motion : 'drop') as ViewMotion);
}

function playParts(way: ViewMotion): void {
  const parts = workshop.editing!.parts.filter(({ record }) => record.kind !== 'hole');
  const box = boundsOfAll(parts.map(({ record }) => record));
  if (!box) return;
  const middle = middleOf(box);
  const size = Math.hypot(...sizeOf(box));
  const began = performance.now();
  const thisPreview = (currentPreview = {});
  const frame = () => {
    if (currentPreview !== thisPreview) return;
    const t = (performance.now() - began) / 1000 / Math.min(4, filmChoices.seconds);
    if (t >= 1 || workshop.editing?.busy) return endPreview();
    parts.forEach(({ id, record }, i) => {
      const partMiddle = middleOf(record);
      const out = partMiddle.map((v, k) => v - middle[k]) as unknown as Vec;
      const { move, turn } = positionAt(way, t, { i, of: parts.length, out }, size, filmChoices.more.from);
      const turned = aroundPoint(
        new Vector3(...partMiddle),
        new Matrix4().makeRotationZ((turn * Math.PI) / 180),
      );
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
  const thisPreview = (currentPreview = {});
  const partsInPose = new Map<string, readonly Part[]>();
  for (const pose of poses) {
    if (pose !== 'current' && !partsInPose.has(pose)) {
      const answer = await workshop.editing!.tryOut([{ op: 'pose', id, pose }]);
      if (currentPreview !== thisPreview) return;
      if (!answer.ok) {
        showResult(answer);
        break;
      }
      partsInPose.set(pose, answer.parts);
    }
    workshop.posePreview = partsInPose.get(pose) ?? null;
    redrawNow();
    await new Promise((next) => setTimeout(next, 1200));
    if (currentPreview !== thisPreview) return;
  }
  endPreview();
}
