import { BASE_IDS, CHIEF } from '../../core/desks.js';
import { PEOPLE } from '../../core/people.js';
import { SPRITES } from '../../core/sprites.js';
import type { InboxItem } from '../../core/state.js';
import { HIRES } from '../../core/templates/index.js';
import { S } from '../state/office.js';

const WALKERS_MS = 500;

/** The room's pictures by key. One that failed to load is missing, and what it shows is left out. */
export const IMG: Record<string, HTMLImageElement> = {};

export const isMan = (): boolean => S.settings.boss === 'man';

/** The key of an agent's pictures: the owner may have chosen the man for the Master Office. */
export const who = (id: string): string => (id === CHIEF && isMan() ? '13m' : id);

/** The portrait shown in lists and dialogs. */
export const pic = (id: string): string => `assets/agents/${who(id)}.png`;

/** Of whoever made a result, as `madeBy` names them. */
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

/** Settles when every picture of the quiet office has loaded or failed. */
export async function loadPictures(): Promise<void> {
  await Promise.all(pictureFiles().map(([key, file]) => load(key, file)));
  // Nobody walks in its first moments, and the first drawing would wait for these.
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
