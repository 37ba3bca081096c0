import { DESIGNER } from '../../core/desks.js';
import { IDS } from '../room/agents.js';
import { S } from '../state/office.js';

export function findDesigner(): string | undefined {
  return IDS.find((id) => S.team[id]?.t3d);
}

/** The agent who gets 3D work. Falls back to the designer's usual desk if no agent in the office builds in 3D. */
export function designerId(): string {
  return findDesigner() ?? DESIGNER;
}
