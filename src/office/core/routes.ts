import type { Point } from './job.js';

export const MAP_W = 1536;
export const MAP_H = 1024;

/** The owner's desk in the Master Office, where agents hand over finished work. */
export const MASTER_DESK: Point = [1325, 298];

export const ROOMS: Readonly<Record<string, string>> = {
  '01': 'Office 01',
  '02': 'Office 02',
  '03': 'Office 03',
  '04': 'Office 04',
  '05': 'Office 05',
  '06': 'Office 06',
  '07': 'Office 07',
  '08': 'Office 08',
  '09': 'Office 09',
  '10': 'Office 10',
  '11': 'Reception',
  '12': 'Lobby',
  '13': 'Master Office',
  '14': 'Lunch Room',
  '15': 'Lunch Room',
  '16': 'Lunch Room',
  '17': 'Office 04',
  '18': 'Master Office',
};

/** y of the main lobby lane. */
const LANE = 478;
/** y of the strip of floor below the top-row office doors. */
const TOP = 272;
/** x of the hall down to the lunch room. */
const HALL = 743;

/** Per top-row office: x of the aisle beside the desk, x of the door. */
const TOP_ROOMS: Record<string, [aisle: number, door: number]> = {
  '01': [228, 163],
  '02': [326, 386],
  '03': [668, 607],
  '04': [762, 821],
  '05': [972, 1033],
};

const BOTTOM_DOORS: Record<string, number> = { '06': 163, '07': 385, '08': 607, '09': 823, '10': 1034 };

/** From the lobby lane through the Master Office door to the desk. */
const TAIL: Point[] = [[1040, LANE], [1040, 378], [1232, 378], [1232, 298], MASTER_DESK];

/** The way from a seat to the owner's desk, around walls and furniture. Reverse it for the way back. */
export function routeToMaster(id: string, [sx, sy]: Point): Point[] {
  return way(id, sx, sy).map(([x, y]) => [x, y]);
}

function way(id: string, sx: number, sy: number): Point[] {
  const top = TOP_ROOMS[id];
  if (top) {
    const [aisle, door] = top;
    return [
      [sx, sy],
      [sx, sy - 18],
      [aisle, sy - 18],
      [aisle, sy + 66],
      [door, sy + 66],
      [door, TOP],
      ...fromTopDoor(id),
    ];
  }
  const door = BOTTOM_DOORS[id];
  if (door) return [[sx, sy], [sx, 588], [door, 588], [door, LANE], ...TAIL];

  const hall: Point[] = [[HALL, 840], [HALL, 700], [HALL, LANE], ...TAIL];
  switch (id) {
    case '11':
      // The way starts beside the reception desk, because the seat itself is closed in.
      return [[617, 338], [697, 338], [697, 398], [750, 398], [750, LANE], ...TAIL];
    case '12':
      return [[sx, sy], [581, sy], [581, LANE], ...TAIL];
    case '14':
      return [[sx, sy], [sx, 830], [575, 830], [575, 840], ...hall];
    case '15':
      return [[sx, sy], [800, sy], [800, 840], ...hall];
    case '16':
      return [[sx, sy], [sx, 922], [800, 922], [800, 840], ...hall];
    case '17':
      return [
        [sx, sy],
        [sx, 132],
        [762, 132],
        [762, 216],
        [821, 216],
        [821, TOP],
        [750, TOP],
        [750, LANE],
        ...TAIL,
      ];
    case '18':
      return [[sx, sy], [sx, 428], [1232, 428], [1232, 330], [1325, 330], MASTER_DESK];
    default:
      return [[sx, sy], MASTER_DESK];
  }
}

function fromTopDoor(id: string): Point[] {
  if (id === '05') return [[1040, TOP], ...TAIL.slice(1)];
  const x = id === '01' || id === '02' ? 163 : 750;
  return [[x, TOP], [x, LANE], ...TAIL];
}
