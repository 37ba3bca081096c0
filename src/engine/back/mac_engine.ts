import { isMac } from '../../base/back/platform.js';

/** One downloadable build of the 3D engine. */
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
  /** Why this computer can't run it; shown instead of downloading. */
  unsupported?: string;
}

const FILE = 'release/Blender5.2/blender-5.2.1-macos-arm64.dmg';

export const MAC_ENGINE: EngineBuild = {
  version: '5.2.1',
  kind: 'dmg',
  url: `https://download.blender.org/${FILE}`,
  mirrors: [],
  // TODO before a Mac release: Blender's published digest, size and mirrors. No file matches an empty digest.
  sha256: '',
  size: 0,
  folder: 'blender-5.2.1-macos-arm64',
  app: 'Blender.app',
  exe: 'Blender.app/Contents/MacOS/Blender',
};

export const INTEL_MAC =
  "The 3D engine needs a Mac with Apple silicon (M1 or newer). This Mac has an Intel chip, so the 3D Workshop can't run on it. Everything else in Pelmora works.";

/** The engine build for this computer, as a copy that the caller may change. */
export function engineFor(
  windows: EngineBuild,
  platform?: string,
  processor: string = process.arch,
): EngineBuild {
  const build = isMac(platform) ? MAC_ENGINE : windows;
  const copy = { ...build, mirrors: [...build.mirrors] };
  return isMac(platform) && processor !== 'arm64' ? { ...copy, unsupported: INTEL_MAC } : copy;
}
