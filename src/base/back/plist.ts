import { execFileSync } from 'node:child_process';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isMac } from './platform.js';

interface PlistOptions {
  /** Converts a binary property list to XML. */
  convert?: (file: string) => string;
  platform?: string;
}

const LARGEST = 4 * 1024 * 1024;
const PAIR = /<key>([^<]{1,200})<\/key>\s*<string>([^<]{0,1000})<\/string>/g;

/** Reads the strings of a Mac property list, by key. Empty if the file can't be read. */
export function readPlist(file: string, options: PlistOptions = {}): Map<string, string> {
  const found = new Map<string, string>();
  try {
    if (statSync(file).size > LARGEST) return found;
    for (const [, key, value] of xmlOf(file, options).matchAll(PAIR)) {
      const name = decode(key!);
      if (!found.has(name)) found.set(name, decode(value!).trim());
    }
  } catch {
    // The file is missing, or this system can't read it.
  }
  return found;
}

function xmlOf(file: string, { convert, platform }: PlistOptions): string {
  const bytes = readFileSync(file);
  if (!bytes.subarray(0, 8).equals(Buffer.from('bplist00'))) return bytes.toString('utf8');
  if (convert) return convert(file);
  return isMac(platform)
    ? execFileSync('/usr/bin/plutil', ['-convert', 'xml1', '-o', '-', file], {
        encoding: 'utf8',
        timeout: 5000,
        maxBuffer: 2 * LARGEST,
      })
    : '';
}

function decode(text: string): string {
  return text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&apos;', "'")
    .replaceAll('&amp;', '&');
}

/** Finds the executable inside a Mac's .app folder. */
export function bundleExe(
  app: string,
  options?: PlistOptions,
): { exe: string; id: string; version: string } | null {
  const info = readPlist(join(app, 'Contents', 'Info.plist'), options);
  const name = info.get('CFBundleExecutable');
  if (!name || /[/\\\0]/.test(name) || name === '.' || name === '..') return null;
  const exe = join(app, 'Contents', 'MacOS', name);
  if (!statSync(exe, { throwIfNoEntry: false })?.isFile()) return null;
  return {
    exe,
    id: info.get('CFBundleIdentifier') ?? '',
    version: info.get('CFBundleShortVersionString') ?? '',
  };
}
