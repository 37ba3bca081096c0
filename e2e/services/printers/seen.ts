import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';

/** The scenes that cameras can show, each with the answer that a good AI would give. */
const SCENES = {
  fine: { status: 'ok', reason: 'none', confidence: 0.96 },
  half: { status: 'ok', reason: 'none', confidence: 0.94 },
  empty: { status: 'ok', reason: 'none', confidence: 0.9 },
  spaghetti: { status: 'failed', reason: 'spaghetti', confidence: 0.92 },
  loose: { status: 'failed', reason: 'detached', confidence: 0.88 },
};
export type Scene = keyof typeof SCENES;

/** Returns the camera's JPEG of a scene. */
export const seen = (scene: Scene): Buffer =>
  readFileSync(join(import.meta.dirname, 'pictures', `${scene}.jpg`));

const small = (picture: Buffer) => sharp(picture).resize(32, 24).removeAlpha().raw().toBuffer();

/** Returns the answer for the scene that is most similar to the picture. Nothing else in the request is considered. */
export async function judge(picture: Buffer): Promise<string> {
  const shown = await small(picture);
  const far = (other: Buffer) =>
    other.reduce((sum, value, i) => sum + Math.abs(value - shown[i]!), 0) / other.length;
  if (far(Buffer.alloc(shown.length)) < 20)
    return JSON.stringify({ status: 'warning', reason: 'camera_blocked', confidence: 0.9 });
  const known = await Promise.all(
    (Object.keys(SCENES) as Scene[]).map(async (scene) => ({ scene, far: far(await small(seen(scene))) })),
  );
  const nearest = known.reduce((best, one) => (one.far < best.far ? one : best));
  return JSON.stringify(
    nearest.far < 12 ? SCENES[nearest.scene] : { status: 'warning', reason: 'other', confidence: 0.5 },
  );
}
