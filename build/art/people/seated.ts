import { PEOPLE } from '../../../src/office/core/people.js';
import { MAP_H, MAP_W } from '../../../src/office/core/routes.js';
import { Canvas } from '../paint/canvas.js';
import { paintInFront } from '../scene.js';
import { CAST } from './cast.js';
import { headRows, paintPerched, paintSeated, paintWithTablet } from './figure.js';
import { paintRobot } from './robot.js';

/** The poses of people without a desk. Everybody else sits and types. */
const POSES: Record<string, 'stands' | 'perches'> = { '12': 'stands', '15': 'perches', '16': 'perches' };

export interface CutOuts {
  head: Canvas;
  body: Canvas;
}

/**
 * Returns the two pictures of a person at their place, cut apart at the chin. The furniture in front of them isn't
 * included. `place` is a key of the seat data. `who` differs from it only for the second owner, who uses the same
 * seat.
 */
export function cutOuts(place: string, who = place): CutOuts {
  const { x, y, w, h, cut, head, figure } = PEOPLE[place]!;
  const c = Canvas.of(MAP_W, MAP_H);
  const middle = Math.round((head[0] + head[2]) / 2);
  let feet = figure[3] - 3;
  if (place === 'mascot') paintRobot(c.at(middle, y + h));
  else {
    const person = CAST[who]!;
    const chin = y + cut - 2 + Math.max(0, headRows(person) - cut);
    const at = c.at(middle, chin);
    if (POSES[place] === 'stands') {
      feet = chin + 64 - headRows(person);
      paintWithTablet(c.at(middle, feet), person);
    } else if (POSES[place] === 'perches') paintPerched(at, person);
    else paintSeated(at, person, (place === '11' ? y + 56 : figure[3]) - chin);
    if (place === '11') feet = 340;
  }
  const inFront = paintInFront('founders', feet);
  inFront.data.forEach((v, i) => v && (c.data[i] = 0));
  return { head: c.crop(x, y, w, cut), body: c.crop(x, y + cut, w, h - cut) };
}
