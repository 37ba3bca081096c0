import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import type { MakerDescriptor } from '../../src/studio/core/channels.js';
import { floorplan } from '../../src/studio/core/plan/floorplan.js';
import { remodel } from '../../src/studio/core/plan/remodel.js';
import { makeQr } from '../../src/studio/core/qr.js';
import { sanitize, type Values } from '../../src/studio/core/values.js';
import { engineDoes, type Job, type Thing, type Things } from './engine.js';

const INPUTS = join(import.meta.dirname, 'inputs');
const PHOTO = join(import.meta.dirname, '../../src/engine/blender/kit/sample_photo.jpg');

/** The files that makers work on, in addition to the values of their form. */
export interface Samples {
  things: Things;
  /** A badge with fine lines, as a drawing, a transparent PNG and a JPG of low quality. */
  logo: { svg: string; png: string; jpg: string; /** The cat without its ring. */ cat: string };
  /** Two dark badges that differ only in their gold drawing. */
  badges: [string, string];
  plans: { remodel: string; floorplan: string };
}

export async function makeSamples(folder: string): Promise<Samples> {
  let things: Things | undefined;
  await engineDoes([{ do: 'things', out: join(folder, 'things') }], (done) => (things = done.things));
  if (!things) throw new Error('The 3D engine made no models to work on.');
  const svg = join(INPUTS, 'logo.svg');
  // Removes the old-fashioned header, which is only there to test Pelmora's own SVG reader.
  const plain = (await readFile(svg, 'utf8'))
    .replace(/<!DOCTYPE[\s\S]*?\]>/, '')
    .replace(/ xmlns:x="[^"]*"/, '');
  const png = join(folder, 'logo.png');
  const jpg = join(folder, 'logo.jpg');
  const cat = join(folder, 'cat.svg');
  await writeFile(cat, plain.replace(/<path class="ring"[^>]*>/, ''));
  await sharp(Buffer.from(plain)).resize(700).png().toFile(png);
  await sharp(Buffer.from(plain))
    .resize(420)
    .flatten({ background: '#ffffff' })
    .jpeg({ quality: 38 })
    .toFile(jpg);
  const badges = await Promise.all(
    ['M200 70 270 300H130z', 'M110 110H290V290H110z'].map(async (art, i) => {
      const file = join(folder, `badge${i}.png`);
      const drawn = `<circle cx="200" cy="200" r="190" fill="#1f2a44"/><path fill="#d9a941" d="${art}"/>`;
      const badge = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400">${drawn}</svg>`;
      await sharp(Buffer.from(badge)).resize(500).png().toFile(file);
      return file;
    }),
  );
  const answer = (name: string) => readFile(join(INPUTS, name), 'utf8');
  return {
    things,
    logo: { svg, png, jpg, cat },
    badges: badges as [string, string],
    plans: { remodel: await answer('remodel.json'), floorplan: await answer('floorplan.json') },
  };
}

/** Values for fields that are empty by default, without which the maker refuses to work. */
const WORDS: Record<string, Values> = {
  qr_plaque: { url: 'mybakery.com/menu', ssid: 'Bakery', password: 'croissant', qr_text: 'Fresh at seven.' },
  add_text: { text: 'Ava' },
  stencil: { text: 'HOME' },
  terrain: { place: 'Silver Peak' },
  remodel: { wishes: 'white shaker cabinets, an island' },
};

const LOGOS = ['logo_maker', 'logo_reveal', 'cut_files', 'stencil'];
/** Makers that get the logo on white paper instead of a transparent background. */
const ON_PAPER = ['product_mockup', 'packaging'];
/** Makers that work on a different model than the castle tower. */
const ON: Record<string, keyof Things> = {
  helmet_fit: 'helmet',
  color_3mf: 'flower',
  fix_model: 'giant',
  split_model: 'giant',
};
const NAMES: Record<string, string> = { helmet: 'Space helmet', flower: 'Flower', giant: 'Castle tower' };

/**
 * Returns the job for the engine. `earlierInput` is what the steps before the engine work with, such as an AI prompt
 * or the name of a place.
 */
export function jobOf(
  maker: MakerDescriptor,
  given: Values,
  samples: Samples,
  out: string,
): Job & { earlierInput: string } {
  const { things, logo, plans } = samples;
  const values = sanitize(maker, { ...WORDS[maker.id], ...given });
  const params: Record<string, unknown> = { ...values };
  let earlierInput = '';
  if (maker.needs === 'image') {
    const usual = ON_PAPER.includes(maker.id) ? logo.jpg : LOGOS.includes(maker.id) ? logo.png : PHOTO;
    params.image = given.image ?? usual;
  }
  if (maker.pre === 'qr') params.qr = makeQr(values);
  if (maker.pre === 'meshy') params.mesh = given.mesh ?? things.mascot.glb;
  if (maker.pre === 'terrain') {
    Object.assign(params, things.land);
    earlierInput = String(values.place);
  }
  if (maker.pre === 'ai_remodel') {
    params.plan = remodel.parse(plans.remodel);
    earlierInput = remodel.user(values);
  }
  if (maker.pre === 'ai_floorplan') {
    params.plan = floorplan.parse(plans.floorplan);
    earlierInput = floorplan.user(values);
  }
  if (maker.needs === 'models')
    params.models = [
      { stl: things.badge.stl, name: 'Badge', count: 20 },
      { stl: things.tower.stl, name: 'Tower', count: 3 },
    ];
  const on = ON[maker.id] ?? 'tower';
  if (maker.needs === 'model') params.model_name = NAMES[on] ?? 'Castle tower';
  return {
    recipe: maker.id,
    params,
    out,
    earlierInput,
    ...(maker.needs === 'model' ? { open: (things[on] as Thing).blend } : {}),
  };
}

export async function shrunk(picture: string, out: string): Promise<void> {
  const card = sharp(picture).resize(800, 500, { fit: 'cover' }).flatten({ background: '#ffffff' });
  await writeFile(out, await card.jpeg({ quality: 84, mozjpeg: true }).toBuffer());
}
