/** Calculates which map tiles to download. The map is in Web Mercator, and its tiles have 256 pixels per side. */

interface Box {
  west: number;
  south: number;
  east: number;
  north: number;
}
export interface Spot {
  lat: number;
  lon: number;
}

const TILE = 256;
const MOST_PIXELS = 700;
const MOST_TILES = 16;
const MOST_ZOOM = 15;
/** The latitude, north and south, beyond which the map has no tiles. */
const TOP = 84;
const KM_PER_DEGREE = { lat: 110.574, lon: 111.32 };

const column = (lon: number, zoom: number) => ((lon + 180) / 360) * 2 ** zoom;
function row(lat: number, zoom: number): number {
  const angle = (lat * Math.PI) / 180;
  return ((1 - Math.log(Math.tan(angle) + 1 / Math.cos(angle)) / Math.PI) / 2) * 2 ** zoom;
}

export const within = (n: number, most: number): number => Math.min(most, Math.max(-most, n));

/** Returns the area around a place. Moves the area if the edge of the map or the date line would cut through it. */
export function areaAround({ lat, lon }: Spot, km: number): { center: Spot; bbox: Box } {
  const high = km / 2 / KM_PER_DEGREE.lat;
  const wide = km / 2 / (KM_PER_DEGREE.lon * Math.max(0.05, Math.cos((lat * Math.PI) / 180)));
  const center = { lat: within(lat, TOP - high), lon: within(lon, 180 - wide) };
  const bbox = {
    west: center.lon - wide,
    south: center.lat - high,
    east: center.lon + wide,
    north: center.lat + high,
  };
  return { center, bbox };
}

/** Returns the tiles that cover the box, row by row. */
export function tilesOf(box: Box, zoom: number): { x: number; y: number }[] {
  const [left, right] = [box.west, box.east].map((lon) => Math.floor(column(lon, zoom))) as [number, number];
  const [top, bottom] = [box.north, box.south].map((lat) => Math.floor(row(lat, zoom))) as [number, number];
  const across = right - left + 1;
  return Array.from({ length: across * (bottom - top + 1) }, (_, i) => ({
    x: left + (i % across),
    y: top + Math.floor(i / across),
  }));
}

/** Returns the finest zoom at which the tiles of the box are still a small download. */
export function pickZoom(box: Box): number {
  for (let zoom = MOST_ZOOM; zoom > 1; zoom--) {
    const width = column(box.east, zoom) - column(box.west, zoom);
    const height = row(box.south, zoom) - row(box.north, zoom);
    if (Math.max(width, height) * TILE <= MOST_PIXELS && tilesOf(box, zoom).length <= MOST_TILES) return zoom;
  }
  return 1;
}
