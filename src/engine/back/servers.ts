const MAIN = 'https://download.blender.org';
const MIRRORS = [
  'https://mirrors.dotsrc.org/blender',
  'https://ftp.nluug.nl/pub/graphics/blender',
  'https://mirrors.ocf.berkeley.edu/blender',
  'https://mirror.clarkson.edu/blender',
  'https://mirrors.aliyun.com/blender',
];

/** Download URLs for a file of the pinned Blender release. */
export function published(name: string): { url: string; mirrors: string[] } {
  const on = (server: string) => `${server}/release/Blender5.2/${name}`;
  return { url: on(MAIN), mirrors: MIRRORS.map(on) };
}
