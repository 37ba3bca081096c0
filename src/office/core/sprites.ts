import { BASE_IDS } from './desks.js';

/** A row of frames side by side: frame n starts at x = n * fw. */
export interface Sheet {
  file: string;
  frames: number;
  /** Height of the figure inside a frame. Walkers are scaled by it, so that all have the same height. */
  figure_h: number;
  fw: number;
  fh: number;
}

export type SheetName = 'walk_down' | 'walk_up' | 'walk_right' | 'hand';

type Sheets = Partial<Record<SheetName, Sheet>>;

/** Sheets whose figures fill the whole frame. `at` is the beginning of their file names. */
function sheets(at: string, sizes: Partial<Record<SheetName, [frames: number, fw: number]>>): Sheets {
  return Object.fromEntries(
    Object.entries(sizes).map(([name, [frames, fw]]) => [
      name,
      { file: `assets/${at}${name}.png`, frames, figure_h: 62, fw, fh: 62 },
    ]),
  );
}

/**
 * Desk agents have no `walk_down` sheet. When they walk toward the viewer, they are drawn from their portrait
 * and two step pictures.
 */
const desk = (id: string): Sheets =>
  sheets(`sprites/${id}/`, { walk_up: [4, 40], walk_right: [4, 40], hand: [2, 116] });
const hire = (id: string): Sheets =>
  sheets(`hire/${id}_`, { walk_down: [4, 33], walk_up: [1, 31], walk_right: [4, 33], hand: [2, 116] });

/** The walking pictures of each agent. If a sheet is missing, the portrait and the step pictures are used. */
export const SPRITES: Readonly<Record<string, Sheets>> = {
  ...Object.fromEntries(BASE_IDS.map((id) => [id, desk(id)])),
  '13': {
    walk_down: { file: 'assets/sprites/13/walk_down.png', frames: 4, figure_h: 47, fw: 31, fh: 49 },
    walk_up: { file: 'assets/sprites/13/walk_up.png', frames: 4, figure_h: 48, fw: 31, fh: 49 },
    walk_right: { file: 'assets/sprites/13/walk_right.png', frames: 4, figure_h: 48, fw: 31, fh: 49 },
  },
  '17': hire('17'),
  '18': hire('18'),
};
