import { Canvas } from '../paint/canvas.js';
import { paintInFront } from '../scene.js';
import { CAST } from './cast.js';
import { headRows, paintSeated } from './figure.js';

// Where the two extra people sit on the office map. SEAT_… is for their figures, FRONT_… for the furniture that hides
// part of them.
const SEAT_17 = { top: 88, chin: 132, desk: 152 };
const FRONT_17 = { x: 849, y: 117, w: 62, h: 78 };
const SEAT_18 = { top: 404, table: 452 };
const FRONT_18 = { x: 1300, y: 451, w: 112, h: 74 };

export function seat17(): Canvas {
  const c = Canvas.of(48, SEAT_17.desk - SEAT_17.top + 2);
  paintSeated(c.at(24, SEAT_17.chin - SEAT_17.top), CAST['17']!, SEAT_17.desk - SEAT_17.chin);
  return c;
}

export function seat18(): Canvas {
  const person = CAST['18']!;
  const chin = headRows(person) - 2;
  const rows = SEAT_18.table - SEAT_18.top - chin;
  const c = Canvas.of(48, chin + rows + 2);
  paintSeated(c.at(24, chin), person, rows);
  return c;
}

const front = ({ x, y, w, h }: typeof FRONT_17, feet: number): Canvas =>
  paintInFront('hired', feet).crop(x, y, w, h);

export const front17 = (): Canvas => front(FRONT_17, 151);
export const front18 = (): Canvas => front(FRONT_18, 445);
