import { engineFor, type EngineBuild } from './mac_engine.js';

const FILE = 'release/Blender5.2/blender-5.2.1-windows-x64.zip';

export const WIN_ENGINE: EngineBuild = {
  version: '5.2.1',
  kind: 'zip',
  url: `https://download.blender.org/${FILE}`,
  mirrors: [
    `https://mirrors.dotsrc.org/blender/${FILE}`,
    `https://ftp.nluug.nl/pub/graphics/blender/${FILE}`,
    `https://mirrors.ocf.berkeley.edu/blender/${FILE}`,
    `https://mirror.clarkson.edu/blender/${FILE}`,
    `https://mirrors.aliyun.com/blender/${FILE}`,
  ],
  // TODO before a Windows release: Blender's published digest. Until then the set-up refuses to download.
  sha256: '',
  size: 404_851_964,
  folder: 'blender-5.2.1-windows-x64',
  exe: 'blender.exe',
};

const NO_DIGEST = "The 3D engine can't be set up in this version of Pelmora yet.";

/** The pinned engine for this computer. Without a digest to check it against, nothing may be downloaded. */
export function pinnedBuild(testUrl?: string): EngineBuild {
  const build = engineFor(WIN_ENGINE);
  if (testUrl) return { ...build, url: testUrl, mirrors: [] };
  return build.sha256 ? build : { unsupported: NO_DIGEST, ...build };
}
