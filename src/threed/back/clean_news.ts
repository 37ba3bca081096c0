import { isRecord } from '../../base/core/result.js';
import type { BuildNews } from '../core/channels.js';

const PICTURES = ['png', 'preview'];
/** Matches a path. It may begin with \\ if Documents is on a company's network. */
const IS_PATH = /^([a-z]:)?[\\/]/i;

/** Removes from an event what the owner shouldn't read: the name of the 3D software and program code. */
export function cleanNews(news: BuildNews): BuildNews {
  return cleaned(news) as BuildNews;
}

function cleaned(value: unknown): unknown {
  if (typeof value === 'string') return IS_PATH.test(value) ? value : renamed(value);
  if (Array.isArray(value)) return value.map(cleaned);
  if (!isRecord(value) || ArrayBuffer.isView(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => name !== 'code')
      .map(([name, member]) => [
        name,
        PICTURES.includes(name) && typeof member === 'string' ? member : cleaned(member),
      ]),
  );
}

function renamed(text: string): string {
  return text
    .replaceAll('run_blender_code', 'build step')
    .replace(/\b[Bb]lender\b/g, '3D engine')
    .replace(/\b(bpy|bmesh|mathutils)\b/g, 'engine');
}

export function withoutMarkdown(text: string): string {
  return text
    .replaceAll(/\*\*|__/g, '')
    .replaceAll(/^#+\s*/gm, '')
    .trim();
}
