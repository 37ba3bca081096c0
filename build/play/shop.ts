import type { Room } from './play.js';

export const room: Room = async () => ({
  deeds: { wait: async () => 'nothing happens' },
  faults: async () => [],
  close: async () => {},
});
