import { BASE_IDS, CHIEF } from '../../core/desks.js';
import { PEOPLE } from '../../core/people.js';
import { SPRITES } from '../../core/sprites.js';
import type { InboxItem } from '../../core/state.js';
import { HIRES } from '../../core/templates/index.js';
import { S } from '../state/office.js';

const WALKERS_MS = 500;

/** The room's pictures by key. A picture that failed to load is missing, and isn't drawn. */
export const IMG: Record<string, HTMLImageElement> = {};

export const isMan = (): boolean => S.settings.boss === 'man';

/** Key of an agent's pictures. Agent 13 has two sets, because the owner chooses between a woman and a man. */
export const pictureKey = (id: string): string => (id === CHIEF && isMan() ? '13m' : id);

/** An agent's portrait for lists and dialogs. */
export const pic = (id: string): string => `assets/agents/${pictureKey(id)}.png`;

/** Portrait of a result's maker. For the owner's own models it is the app's icon. */
export const makerPic = ({ by, id }: Pick<InboxItem, 'by' | 'id'>): string =>
  by === 'you' ? 'assets/icon.png' : pic(id);

export function load(key: string, file: string): Promise<void> {
  return new Promise((done) => {
    const img = new Image();
    img.onload = () => {
      IMG[key] = img;
      done();
    };
    img.onerror = () => done();
    img.src = file;
  });
}

/** Loads the pictures that the first drawing needs. Resolves when each has loaded or failed. */
export async function loadPictures(): Promise<void> {
  await Promise.all(pictureFiles().map(([key, file]) => load(key, file)));
  // The pictures of walking agents load later. Nobody walks in the first half second, and they would delay the
  // first drawing.
  setTimeout(loadWalkers, WALKERS_MS);
}

function loadWalkers(): void {
  for (const [id, sheets] of Object.entries(SPRITES))
    for (const [name, sheet] of Object.entries(sheets)) void load(`sp_${id}_${name}`, sheet.file);
}

function pictureFiles(): [key: string, file: string][] {
  const files: [string, string][] = [
    ['plate', 'assets/plate.webp'],
    ['hire_o4', 'assets/hire/o4_plate.png'],
    ['hire_front', 'assets/hire/o4_front.png'],
    ['17_seat', 'assets/hire/17_seat.png'],
  ];
  for (const [id, { seatImg, front }] of Object.entries(HIRES)) {
    if (seatImg) files.push([`${id}_seat`, seatImg]);
    if (front) files.push([`${id}_front`, front.file]);
  }
  for (const key of [...Object.keys(PEOPLE), '13m'])
    for (const part of ['head', 'body']) files.push([`${key}_${part}`, `assets/people/${key}_${part}.png`]);
  for (const key of [...BASE_IDS, '13m']) {
    files.push([`agent_${key}`, `assets/agents/${key}.png`]);
    for (const leg of ['a', 'b']) files.push([`step_${key}_${leg}`, `assets/agents/steps/${key}_${leg}.png`]);
  }
  return files;
}
