import { Vector3 } from 'three';
import { checkPictureSize, imageSize } from '../../../base/core/picture_size.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { redraw, say } from '../state.js';
import type { Hit } from '../view/stage.js';

/** The longest side of a picture in pixels. The engine takes no more, and a printer couldn't show more. */
const MOST_PIXELS = 1024;
/** How many colors most multi-color printers can print. */
const COLORS = 8;

let picture: { name: string; width: number; height: number; data: Uint8Array } | null = null;
let size = 30;

/** Asks for a picture file; false when none was picked. */
export function pickPicture(): Promise<boolean> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  return new Promise((done) => {
    input.addEventListener('cancel', () => done(false));
    input.addEventListener('change', async () => {
      const [file] = input.files ?? [];
      if (!file) return done(false);
      let image: ImageBitmap;
      try {
        const bytes = new Uint8Array(await file.arrayBuffer());
        // A small file can claim a size that would take gigabytes of memory.
        if (imageSize(bytes)) checkPictureSize(bytes, 'png');
        image = await createImageBitmap(file);
      } catch (error) {
        say(
          error instanceof PlainError ? error.message : "That picture can't be read. Pick a JPG or PNG.",
          true,
        );
        return done(false);
      }
      const scale = Math.min(1, MOST_PIXELS / Math.max(image.width, image.height));
      const [width, height] = [image.width, image.height].map((side) =>
        Math.max(1, Math.round(side * scale)),
      );
      const pen = new OffscreenCanvas(width, height).getContext('2d')!;
      pen.drawImage(image, 0, 0, width, height);
      const { data } = pen.getImageData(0, 0, width, height);
      picture = { name: file.name.replace(/\.\w+$/, ''), width, height, data: new Uint8Array(data.buffer) };
      say('Now click the model where the picture should go.');
      done(true);
    });
    input.click();
  });
}

export const pictureSize = (): Drawn =>
  el(
    'section.stack.tight',
    { key: 'picture' },
    el('h3', 'Picture'),
    el('p.hint', 'Click the model where the middle of the picture should be.'),
    slider({
      label: 'Width',
      min: 5,
      max: 200,
      value: size,
      oninput(value) {
        size = value;
        redraw();
      },
    }),
  );

export async function layPicture({ id }: Part, { at, normal }: Hit): Promise<boolean> {
  if (!picture) return false;
  const { name, width, height, data } = picture;
  // On a wall the picture stands upright. On a lid its top is at the back.
  const up = Math.abs(normal.z) > 0.9 ? new Vector3(0, 1, 0) : new Vector3(0, 0, 1);
  up.projectOnPlane(normal).normalize();
  const place = { at: at.toArray(), normal: normal.toArray(), up: up.toArray() };
  return step('Laying the picture on…', {
    op: 'paint_image',
    id,
    width,
    height,
    ...place,
    size,
    name,
    blob: data,
  });
}

/** Pictures and tints on top of the part's own colors. They have to become one layer before they can be printed. */
export function layers(part: Part | undefined): Drawn {
  const partLayers = part?.record.layers ?? [];
  if (!part || !partLayers.length) return null;
  const change = (layer: string, what: 'show' | 'hide' | 'remove') =>
    step('Changing the layers…', { op: 'paint_layer', id: part.id, do: what, layer });
  return el(
    'section.stack.tight',
    { key: 'layers' },
    el('h3', 'Layers'),
    partLayers.map(({ id, name, on }) =>
      el(
        'div.row',
        { key: id },
        el(
          'label.check.grow',
          el('input', {
            type: 'checkbox',
            checked: on,
            onchange: () => void change(id, on ? 'hide' : 'show'),
          }),
          el('span.clip', name),
        ),
        press('×', () => change(id, 'remove'), 'sign small quiet', { 'aria-label': `Remove ${name}` }),
      ),
    ),
    press(
      'Make one layer',
      () => step('Making one layer…', { op: 'paint_flatten', id: part.id, colors: COLORS }),
      'small',
      { title: `Turns pictures into at most ${COLORS} colors that can be printed` },
    ),
  );
}
