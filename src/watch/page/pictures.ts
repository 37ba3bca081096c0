import { h } from '../../base/page/dom.js';
import { AI_PICTURE } from '../core/channels.js';
import { PH, PW, toGray, type Frame } from '../core/precheck.js';

/** One camera picture, in the sizes that the watch needs. It is never cropped, because a failure may be at the edge. */
export interface Shot {
  /** For the check on this computer. */
  gray(): Frame;
  /** Draws over the last picture. The browser would keep a new canvas for each one in memory, a thousand a night. */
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

let reused: Record<'small' | 'ai', Surface> | undefined;
const surfaces = () => (reused ??= { small: surface(PW, PH), ai: surface(AI_PICTURE.w, AI_PICTURE.h) });

function drawFit({ canvas, pen }: Surface, picture: ImageBitmap): void {
  const { width, height } = canvas;
  pen.fillStyle = '#14181f';
  pen.fillRect(0, 0, width, height);
  const scale = Math.min(width / picture.width, height / picture.height);
  const [w, h] = [picture.width * scale, picture.height * scale];
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}

/** Takes over the picture. Call `done` to free its memory. */
export function shotOf(picture: ImageBitmap): Shot {
  const { small, ai } = surfaces();
  const jpeg = (target: Surface, quality: number) => {
    drawFit(target, picture);
    return target.canvas.toDataURL('image/jpeg', quality);
  };
  return {
    gray() {
      drawFit(small, picture);
      return toGray(small.pen.getImageData(0, 0, PW, PH).data);
    },
    view(last) {
      const target = last ? { canvas: last, pen: last.getContext('2d')! } : surface(320, 240);
      drawFit(target, picture);
      return target.canvas;
    },
    forAi: () => jpeg(ai, 0.85),
    thumb: () => jpeg(small, 0.7),
    done: () => picture.close(),
  };
}
