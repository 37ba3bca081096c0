import { PLAT } from '../../base/back/platform.js';
import { engineFor, type EngineBuild } from './mac_engine.js';
import { published } from './servers.js';

export const WIN_ENGINE: EngineBuild = {
  version: '5.2.1',
  kind: 'zip',
  ...published('blender-5.2.1-windows-x64.zip'),
  sha256: '0e631dad7d0cad6d5d18abdd2e2550f6c0213215334eda00ddbd3d22b96ecb2c',
  size: 404_851_964,
  folder: 'blender-5.2.1-windows-x64',
  exe: 'blender.exe',
};

export const LINUX_ENGINE: EngineBuild = {
  version: '5.2.1',
  kind: 'tar.xz',
  ...published('blender-5.2.1-linux-x64.tar.xz'),
  sha256: 'a31f524fa99a527d3d52b7f5aaa68c34e1a19d5a1c9473f79c5cc610fd5b10e9',
  size: 383_688_088,
  folder: 'blender-5.2.1-linux-x64',
  exe: 'blender',
};

const OTHER_CHIP =
  "On Linux the 3D engine needs a 64-bit Intel or AMD chip. This computer has another kind, so the 3D Workshop can't run on it. Everything else in Pelmora works.";

/**
 * Returns the pinned engine for this computer. It is the only Blender version that Pelmora installs, and its digest is
 * fixed.
 */
export function pinnedBuild(
  testUrl?: string,
  platform = PLAT,
  processor: string = process.arch,
): EngineBuild {
  const linux = platform === 'linux';
  const build = engineFor(linux ? LINUX_ENGINE : WIN_ENGINE, platform, processor);
  if (linux && processor !== 'x64') build.unsupported = OTHER_CHIP;
  return testUrl ? { ...build, url: testUrl, mirrors: [] } : build;
}
