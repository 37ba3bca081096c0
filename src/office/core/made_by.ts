import type { InboxItem, OfficeState } from './state.js';

/** Who made a result. What the owner brought in or made themselves is kept at the 3D designer's desk. */
export const madeBy = ({ by, id }: Pick<InboxItem, 'by' | 'id'>, team: OfficeState['team']): string =>
  by === 'you' ? 'You' : team[id]?.name || id;
