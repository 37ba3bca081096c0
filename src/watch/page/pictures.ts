import { h } from '../../base/page/dom.js';
import { AI_PICTURE } from '../core/channels.js';
import { PH, PW, toGray, type Frame } from '../core/precheck.js';

/** One camera picture, in the sizes that the watch needs. Whole, never cropped: the failure may be at the edge. */
export interface Shot {
  /** For the check on this computer. */
  gray(): Frame;
  /** Drawn over the last one: the browser would keep a thousand images, if each were a new one. */
  view(last: HTMLCanvasElement | null): HTMLCanvasElement;
  /** JPEG data URLs. */
  forAi(): string;
  thumb(): string;
  done(): void;
}

const surface = (width: number, height: number) => {
  const canvas = h('canvas', { width, height });
  return { canvas, pen: canvas.getContext('2d', { willReadFrequently: width === PW })! };
};
type Surface = ReturnType<typeof surface>;

let made: Record<'small' | 'ai', Surface> | undefined;
const surfaces = () => (made ??= { small: surface(PW, PH), ai: surface(AI_PICTURE.w, AI_PICTURE.h) });

function drawFit({ canvas, pen }: Surface, picture: ImageBitmap): void {
  const { width, height } = canvas;
  pen.fillStyle = '#14181f';
  pen.fillRect(0, 0, width, height);
  const scale = Math.min(width / picture.width, height / picture.height);
  const [w, h] = [picture.width * scale, picture.height * scale];
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}

/** Takes the picture over; `done` gives its memory back. */
export function shotOf(picture: ImageBitmap): Shot {
  const { small, ai } = surfaces();
  const jpeg = (on: Surface, quality: number) => {
    drawFit(on, picture);
    return on.canvas.toDataURL('image/jpeg', quality);
  };
  return {
    gray() {
      drawFit(small, picture);
      return toGray(small.pen.getImageData(0, 0, PW, PH).data);
    },
    view(last) {
      const on = last ? { canvas: last, pen: last.getContext('2d')! } : surface(320, 240);
      drawFit(on, picture);
      return on.canvas;
    },
    forAi: () => jpeg(ai, 0.85),
    thumb: () => jpeg(small, 0.7),
    done: () => picture.close(),
  };
}
