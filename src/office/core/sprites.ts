/** A row of frames side by side: frame n starts at x = n * fw. */
export interface Sheet {
  file: string;
  frames: number;
  /** Height of the figure inside a frame; every walker is scaled by it to the same height. */
  figure_h: number;
  fw: number;
  fh: number;
}

export type SheetName = 'walk_down' | 'walk_up' | 'walk_right' | 'hand';

function hire(id: string): Record<SheetName, Sheet> {
  const sheet = (name: SheetName, frames: number, fw: number): Sheet => ({
    file: `assets/hire/${id}_${name}.png`,
    frames,
    figure_h: 62,
    fw,
    fh: 62,
  });
  return {
    walk_down: sheet('walk_down', 4, 33),
    walk_up: sheet('walk_up', 1, 31),
    walk_right: sheet('walk_right', 4, 33),
    hand: sheet('hand', 2, 36),
  };
}

/** Agents that are not listed walk with their portrait and two step pictures. */
export const SPRITES: Readonly<Record<string, Partial<Record<SheetName, Sheet>>>> = {
  '13': {
    walk_down: { file: 'assets/sprites/13/walk_down.png', frames: 4, figure_h: 47, fw: 31, fh: 49 },
    walk_up: { file: 'assets/sprites/13/walk_up.png', frames: 4, figure_h: 48, fw: 31, fh: 49 },
    walk_right: { file: 'assets/sprites/13/walk_right.png', frames: 4, figure_h: 48, fw: 31, fh: 49 },
  },
  '17': hire('17'),
  '18': hire('18'),
};
