/*
 * Turns a typed place into map height tiles in the job's folder. Typed coordinates are used
 * directly, and any other text goes to the search service. The spot and the wanted size give a
 * bounding box, the box gives a zoom level, and both decide which tiles are downloaded. Stopping
 * the job also aborts its requests, so the code checks for a stop before it reports a failed
 * request.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { readBody, readJsonBody } from '../../base/back/read_body.js';
import { stopError } from '../../base/back/stopped.js';
import { SITE } from '../../base/core/maker.js';
import { fields, list, number, text } from '../../base/core/read.js';
import { PlainError } from '../../base/core/plain_error.js';
import { areaAround, pickZoom, tilesOf, within, type Spot } from '../core/map.js';
import type { StudioJob } from '../core/recipe_reply.js';
import { num } from '../core/plan/rules.js';

export interface MapServices {
  log: Log;
  version: string;
  /** Addresses of stand-in services, for tests. */
  geocodeUrl?: string;
  terrainUrl?: string;
}

const GEOCODE = 'https://nominatim.openstreetmap.org';
const TERRAIN = 'https://s3.amazonaws.com/elevation-tiles-prod/terrarium';
const SEARCH_MS = 20_000;
const TILE_MS = 30_000;
const LARGEST_ANSWER = 8 * 2 ** 20;
const AT_ONCE = 4;
const TRIES = 2;
const COORDINATES = /^(-?\d{1,2}(?:\.\d+)?)(?:\s*,\s*|\s+)(-?\d{1,3}(?:\.\d+)?)$/;
/** Coordinates with decimal commas, such as "48,137 11,575" or "48,137; 11,575". */
const DECIMAL_COMMAS = /^(-?\d{1,2},\d+)(?:\s*[,;]\s*|\s+)(-?\d{1,3},\d+)$/;
const EXAMPLE = 'for example 36.10, -112.11.';

/** Downloads the map heights around the place that the owner typed. */
export async function terrain(
  values: { place?: unknown; area_km?: unknown },
  dir: string,
  job: StudioJob,
  services: MapServices,
): Promise<object> {
  const place = text(values.place).trim();
  if (!place) throw new PlainError('Type a place: a town, a mountain, a park or an address.');
  // Coordinates need no search, so they work even when that service can't be reached. Those off
  // the map throw in typed() and are never searched for as a name.
  const spot = typed(place) ?? (await search(place, job, services));
  // An empty field, a missing one and 0 all count as 5 here.
  const { center, bbox } = areaAround(spot, num(values.area_km || 5, 0.2, 300, 5));
  const zoom = pickZoom(bbox);
  const tiles = await download(tilesOf(bbox, zoom), zoom, dir, job, services);
  return { tiles, zoom, bbox, center, place_label: spot.label };
}

type Place = Spot & { label: string };

/**
 * Returns undefined for text that isn't a pair of coordinates. A single comma separates the two
 * numbers, so "48,137" means latitude 48 and longitude 137, while "48,137 11,575" is read as
 * 48.137 and 11.575.
 */
function typed(place: string): Place | undefined {
  const coordinates = COORDINATES.exec(place) ?? DECIMAL_COMMAS.exec(place);
  if (!coordinates) return undefined;
  const [lat, lon] = coordinates.slice(1).map((degrees) => Number(degrees.replace(',', '.')));
  // The patterns check only the number of digits and would let through a latitude of 99 or a
  // longitude of 999.
  if (Math.abs(lat) > 85 || Math.abs(lon) > 180)
    throw new PlainError(`Those coordinates are off the map. Type them as latitude, longitude, ${EXAMPLE}`);
  return { lat, lon, label: `${lat.toFixed(4)}, ${lon.toFixed(4)}` };
}

async function search(
  place: string,
  job: StudioJob,
  { log, version, geocodeUrl = GEOCODE }: MapServices,
): Promise<Place> {
  job.say('Finding the place');
  let answer: unknown;
  try {
    const query = `format=json&limit=1&q=${encodeURIComponent(place)}`;
    const response = await fetch(`${geocodeUrl}/search?${query}`, {
      headers: { 'user-agent': `Pelmora/${version} (${SITE})`, 'accept-language': 'en' },
      signal: AbortSignal.any([job.handle.signal, AbortSignal.timeout(SEARCH_MS)]),
    });
    // This lands in the catch below, so a refusal by the service gets the same message as a lost
    // connection.
    if (!response.ok) throw new Error(`status ${response.status}`);
    answer = await readJsonBody(response, LARGEST_ANSWER);
  } catch (error) {
    // A stop makes fetch() fail as well. Without this check first, the owner would be told to
    // check the internet connection after stopping the job.
    if (job.stopped) throw stopError();
    log('studio geocode', error);
    throw new PlainError(
      "Couldn't look up the place right now. Check your internet connection, or type the coordinates like 36.10, -112.11.",
    );
  }
  const { lat, lon, display_name } = fields(list(answer)[0]);
  const spot = { lat: number(lat), lon: number(lon) };
  // The sum is finite only if both numbers are, so one check covers a missing latitude and a
  // missing longitude.
  if (!Number.isFinite(spot.lat + spot.lon))
    throw new PlainError(
      `Couldn't find "${place.slice(0, 60)}". Try a nearby town or a better-known name, or type the coordinates like 36.10, -112.11.`,
    );
  // Long names are cut to their first three parts: "Zion, Washington County, Utah, United States"
  // becomes "Zion, Washington County, Utah". Without a name in the answer, the typed text is used.
  const parts = (text(display_name) || place).split(',').map((part) => part.trim());
  const label = parts.filter(Boolean).slice(0, 3).join(', ').slice(0, 120);
  return { lat: within(spot.lat, 84), lon: spot.lon, label };
}

interface Tile {
  x: number;
  y: number;
}

async function download(
  tiles: Tile[],
  zoom: number,
  dir: string,
  job: StudioJob,
  { terrainUrl = TERRAIN }: MapServices,
): Promise<(Tile & { path: string })[]> {
  const folder = join(dir, 'tiles');
  await mkdir(folder, { recursive: true });
  const base = terrainUrl.replace(/\/+$/, '');
  const showProgress = (done: number) => job.say(`Downloading map heights: ${done} of ${tiles.length}`);
  const downloaded: (Tile & { path: string })[] = [];
  showProgress(0);
  const downloadTile = async ({ x, y }: Tile) => {
    // Columns past the right edge of the world map continue at its left edge. At zoom 3 there are
    // 8 columns, so x = 9 is requested as column 1. The file name and the result keep 9, so the
    // tile stays beside its neighbor 8.
    const bytes = await png(`${base}/${zoom}/${x % 2 ** zoom}/${y}.png`, job.handle.signal);
    const path = join(folder, `${zoom}_${x}_${y}.png`);
    await writeFile(path, bytes);
    // push() returns the new length, which is the number of tiles finished so far.
    showProgress(downloaded.push({ path, x, y }));
  };
  for (let i = 0; i < tiles.length; i += AT_ONCE) {
    // Waits for the whole group even if one download fails. Otherwise, another one could write into the job's folder
    // while that is being removed.
    const results = await Promise.allSettled(tiles.slice(i, i + AT_ONCE).map(downloadTile));
    // This has to come before the results are read, because stopped downloads are rejected with
    // the message about the internet connection.
    if (job.stopped) throw stopError();
    for (const result of results) if (result.status === 'rejected') throw result.reason;
  }
  // Tiles of a group finish in any order. Sorting gives rows from low to high y, and within a row
  // from low to high x.
  return downloaded.sort((a, b) => a.y - b.y || a.x - b.x);
}

/**
 * Makes up to TRIES attempts, each with its own time limit. After a stop there is no further
 * attempt, and download() replaces the error thrown here with the stop error.
 */
async function png(url: string, stop: AbortSignal): Promise<Uint8Array> {
  for (let tries = 0; tries < TRIES && !stop.aborted; tries++) {
    try {
      const response = await fetch(url, { signal: AbortSignal.any([stop, AbortSignal.timeout(TILE_MS)]) });
      const bytes = await readBody(response, LARGEST_ANSWER);
      // A web page sent with status 200 in place of a tile fails the check of the first four
      // bytes, and counts as a failed try. With latin1, \x89 stays the single byte that begins a
      // PNG; UTF-8 would make two bytes of it.
      if (response.ok && bytes?.subarray(0, 4).equals(Buffer.from('\x89PNG', 'latin1'))) return bytes;
    } catch {
      // Try again, if there are tries left.
    }
  }
  throw new PlainError("Couldn't download the map heights. Check your internet connection and try again.");
}
