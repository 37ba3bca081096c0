export type Box = [x0: number, y0: number, x1: number, y1: number];

/**
 * Where a seated figure is drawn on the map. It has two pictures: the head at `y`, and the body `cut` pixels
 * below.
 */
export interface SeatedFigure {
  x: number;
  y: number;
  w: number;
  h: number;
  cut: number;
  head: Box;
  figure: Box;
}

/**
 * The people in the painted room, in map pixels. Agents 11 and 12 share one picture of the reception desk. The
 * mascot is drawn, but isn't an agent.
 */
export const PEOPLE: Readonly<Record<string, SeatedFigure>> = {
  '01': { x: 144, y: 97, w: 46, h: 54, cut: 34, head: [148, 100, 180, 131], figure: [146, 100, 188, 149] },
  '02': { x: 372, y: 101, w: 44, h: 53, cut: 32, head: [375, 103, 408, 133], figure: [374, 104, 414, 152] },
  '03': { x: 592, y: 104, w: 48, h: 47, cut: 29, head: [594, 103, 634, 133], figure: [594, 107, 638, 149] },
  '04': { x: 807, y: 99, w: 41, h: 55, cut: 33, head: [808, 103, 840, 132], figure: [809, 102, 846, 152] },
  '05': {
    x: 1017,
    y: 101,
    w: 48,
    h: 53,
    cut: 36,
    head: [1020, 105, 1060, 137],
    figure: [1019, 104, 1063, 152],
  },
  '06': { x: 142, y: 570, w: 43, h: 55, cut: 33, head: [147, 573, 179, 603], figure: [144, 573, 183, 623] },
  '07': { x: 369, y: 577, w: 47, h: 49, cut: 35, head: [370, 580, 408, 612], figure: [371, 580, 414, 624] },
  '08': { x: 590, y: 569, w: 48, h: 55, cut: 34, head: [593, 572, 628, 603], figure: [592, 572, 636, 622] },
  '09': { x: 810, y: 578, w: 44, h: 45, cut: 33, head: [813, 580, 846, 611], figure: [812, 581, 852, 621] },
  '10': {
    x: 1022,
    y: 574,
    w: 44,
    h: 53,
    cut: 32,
    head: [1025, 576, 1058, 606],
    figure: [1024, 577, 1064, 625],
  },
  '11': { x: 563, y: 309, w: 82, h: 99, cut: 36, head: [597, 312, 636, 345], figure: [565, 312, 643, 406] },
  '12': { x: 563, y: 309, w: 82, h: 99, cut: 55, head: [566, 336, 596, 364], figure: [565, 312, 643, 406] },
  '13': {
    x: 1306,
    y: 177,
    w: 48,
    h: 66,
    cut: 43,
    head: [1310, 185, 1350, 220],
    figure: [1308, 180, 1352, 241],
  },
  '14': { x: 437, y: 815, w: 53, h: 61, cut: 35, head: [444, 817, 480, 850], figure: [439, 818, 488, 874] },
  '15': { x: 830, y: 829, w: 39, h: 73, cut: 32, head: [832, 831, 864, 861], figure: [832, 832, 867, 900] },
  '16': { x: 935, y: 830, w: 39, h: 70, cut: 32, head: [937, 832, 967, 862], figure: [937, 833, 972, 898] },
  mascot: { x: 673, y: 402, w: 44, h: 54, cut: 44, head: [676, 403, 706, 446], figure: [675, 405, 715, 454] },
};

/** Where a seated figure's feet are. */
export function seatOf({ figure: [x0, , x1, y1] }: SeatedFigure): [x: number, y: number] {
  return [(x0 + x1) / 2, y1 - 3];
}
