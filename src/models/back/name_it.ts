import { basename } from 'node:path';

const THIS = /^This (?:(?:STL|OBJ|PLY|GLB|GLTF|3MF) )?(?:file|model)\b/;

/** Puts the file's name into an error message: "This file looks damaged" becomes "cube.stl looks damaged". */
export function nameIt(message: string, file: string): string {
  const name = basename(file)
    .replace(/[\0-\x1f\x7f<>]/g, '')
    .slice(0, 60);
  if (!name || !message) return message;
  if (THIS.test(message)) return message.replace(THIS, () => name);
  if (message.startsWith("This doesn't look like")) return name + message.slice('This'.length);
  return /^That (?:kind of )?file\b/.test(message) ? `${name}: ${message}` : message;
}
