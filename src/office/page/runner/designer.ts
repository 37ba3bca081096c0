import { DESIGNER } from '../../core/desks.js';
import { IDS } from '../room/agents.js';
import { S } from '../state/office.js';

export function findDesigner(): string | undefined {
  return IDS.find((id) => S.team[id]?.t3d);
}

/** Who 3D work goes to. */
export function designerId(): string {
  return findDesigner() ?? DESIGNER;
}
