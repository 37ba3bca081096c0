import { isMac } from '../../base/back/platform.js';
import { published } from './servers.js';

export interface EngineBuild {
  version: string;
  kind: string;
  url: string;
  /** Servers that hold the identical file, in the order they are tried. */
  mirrors: string[];
  /** The only accepted digest, whichever server the file came from. */
  sha256: string;
  size: number;
  folder: string;
  app?: string;
  exe: string;
  /** Why this computer can't run the engine. Shown to the owner instead of a download. */
  unsupported?: string;
}

export const MAC_ENGINE: EngineBuild = {
  version: '5.2.1',
  kind: 'dmg',
  ...published('blender-5.2.1-macos-arm64.dmg'),
  sha256: '6409e21de80994db5f4c4a34486b6fd43cea21085b912f7491c53e923acb65a3',
  size: 346_264_899,
  folder: 'blender-5.2.1-macos-arm64',
  app: 'Blender.app',
  exe: 'Blender.app/Contents/MacOS/Blender',
};

export const INTEL_MAC =
  "The 3D engine needs a Mac with Apple silicon (M1 or newer). This Mac has an Intel chip, so the 3D Workshop can't run on it. Everything else in Pelmora works.";

/** Returns the engine build for this computer: `otherBuild`, or the Mac's. It is a copy that the caller may change. */
export function engineFor(
  otherBuild: EngineBuild,
  platform?: string,
  processor: string = process.arch,
): EngineBuild {
  const build = isMac(platform) ? MAC_ENGINE : otherBuild;
  const copy = { ...build, mirrors: [...build.mirrors] };
  return isMac(platform) && processor !== 'arm64' ? { ...copy, unsupported: INTEL_MAC } : copy;
}
