import type { InboxItem, OfficeState } from './state.js';

/** Name of a result's maker. `by` comes first, because the owner's own models have the id of the 3D designer. */
export const madeBy = ({ by, id }: Pick<InboxItem, 'by' | 'id'>, team: OfficeState['team']): string =>
  by === 'you' ? 'You' : team[id]?.name || id;
