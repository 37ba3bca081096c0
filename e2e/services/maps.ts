import sharp from 'sharp';
import type { Reply, Service } from './server.js';

const PLACES: Record<string, object> = {
  'mount rainier': {
    lat: '46.8521',
    lon: '-121.7575',
    display_name: 'Mount Rainier, Pierce County, Washington, United States',
  },
  'maple falls': {
    lat: '48.9243',
    lon: '-122.0776',
    display_name: 'Maple Falls, Whatcom County, Washington',
  },
};
const SIDE = 256;
const WAVES = [9, 17, 35, 71, 139, 283, 569, 1139];

/** Stands in for two map services: the search for places, and the tiles with the heights of the land. */
export const maps: Service = {
  name: 'maps',
  env: (url) => ({ PLM_GEOCODE: url, PLM_TERRAIN: `${url}/tiles/` }),

  refusals: { busy: { status: 503, body: '<html>Busy</html>' } },

  answer({ path, headers }) {
    const { pathname, searchParams } = new URL(path, 'http://maps');
    const tile = /^\/tiles\/(\d+)\/(\d+)\/(\d+)\.png$/.exec(pathname);
    if (tile) return heights(Number(tile[1]), Number(tile[2]), Number(tile[3]));
    if (!headers['user-agent']?.startsWith('Pelmora/')) return { status: 403, body: 'Say who you are.' };
    const found = PLACES[searchParams.get('q')!.toLowerCase()];
    return { body: found ? [found] : [] };
  },
};

/**
 * Returns an elevation tile with hills and a lake that continue across tiles. The height in meters is red * 256 +
 * green + blue / 256 - 32768.
 */
async function heights(zoom: number, column: number, row: number): Promise<Reply> {
  const pixels = Buffer.alloc(SIDE * SIDE * 3);
  const scale = 600 / (SIDE * 2 ** zoom);
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      const [u, v] = [(column * SIDE + x) * scale, (row * SIDE + y) * scale];
      const hills = WAVES.reduce(
        (sum, f, k) => sum + Math.sin(u * f + k) * Math.cos(v * f - k) * 0.55 ** k,
        0,
      );
      const meters = Math.max(0, 900 + hills * 1100) + 32768;
      const at = (y * SIDE + x) * 3;
      pixels[at] = meters >> 8;
      pixels[at + 1] = meters & 255;
    }
  const raw = { width: SIDE, height: SIDE, channels: 3 as const };
  return { headers: { 'content-type': 'image/png' }, body: await sharp(pixels, { raw }).png().toBuffer() };
}
