import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';

/** What a printer's camera can see here, and what an AI with good eyes says about it. */
const SCENES = {
  fine: { status: 'ok', reason: 'none', confidence: 0.96 },
  half: { status: 'ok', reason: 'none', confidence: 0.94 },
  empty: { status: 'ok', reason: 'none', confidence: 0.9 },
  spaghetti: { status: 'failed', reason: 'spaghetti', confidence: 0.92 },
  loose: { status: 'failed', reason: 'detached', confidence: 0.88 },
};
export type Scene = keyof typeof SCENES;

/** The camera's JPEG. */
export const seen = (scene: Scene): Buffer =>
  readFileSync(join(import.meta.dirname, 'pictures', `${scene}.jpg`));

const small = (picture: Buffer) => sharp(picture).resize(32, 24).removeAlpha().raw().toBuffer();

/** Judges a picture by what it shows: nothing else of the request tells. */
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
