import sharp from 'sharp';
import { drawn, vase } from './vase.js';

const VASE = drawn(vase());

const scene = (inside: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="1024" height="1024">
    ${inside}</svg>`);

/** The preview that the 3D designer makes: only the model, on dark blue. */
export const preview = scene(`
  <radialGradient id="g"><stop offset="0" stop-color="#33406b"/><stop offset="1" stop-color="#10162b"/></radialGradient>
  <rect width="100" height="100" fill="url(#g)"/>
  <ellipse cx="50" cy="87" rx="27" ry="6" fill="#0a0e1d" opacity=".6"/>${VASE}`);

/** A picture for social media: the vase with dried grasses on a table, in afternoon light. */
export const post = scene(`
  <linearGradient id="wall" x2="1" y2="1"><stop stop-color="#f7e6cf"/><stop offset="1" stop-color="#e9c9a4"/></linearGradient>
  <rect width="100" height="100" fill="url(#wall)"/>
  <path d="M58 0 L100 0 L100 62 L84 76 Z" fill="#fff6e3" opacity=".55"/>
  <rect y="76" width="100" height="24" fill="#b9825a"/><rect y="76" width="100" height="1.4" fill="#d9a77c"/>
  <ellipse cx="58" cy="89" rx="32" ry="4.5" fill="#7a4f33" opacity=".45"/>
  <g transform="translate(14 24) scale(.75)">${VASE}
    <ellipse cx="50" cy="12.6" rx="11.5" ry="4.6" fill="#4a1d10"/>
    ${[-27, -18, -8, 2, 11, 20, 29].map(grass).join('')}
  </g>`);

function grass(lean: number): string {
  const [x, y] = [50 + lean, -16 + Math.abs(lean) * 0.5];
  return `<path d="M${50 + lean * 0.25} 13 Q${50 + lean * 0.4} 0 ${x} ${y}" fill="none" stroke="#8d6f45" stroke-width=".6"/>
    <ellipse cx="${x}" cy="${y}" rx="1.5" ry="6" fill="#cfa566" transform="rotate(${lean * 1.2} ${x} ${y})"/>`;
}

export function png(svg: Buffer): Promise<Buffer> {
  return sharp(svg).png().toBuffer();
}

/** Returns a thumbnail as the office saves it with a result. */
export async function thumb(svg: Buffer): Promise<string> {
  const jpeg = await sharp(svg).resize(240, 240).jpeg({ quality: 82 }).toBuffer();
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
}
