import { dataFile } from '../../base/core/data_file.js';
import { higherOf } from '../../base/core/spent.js';

export const RESEARCH = dataFile({
  name: 'research.json',
  merged: (next, here) => ({
    ...next,
    ...higherOf('month', here, next, ['spent']),
    ...higherOf('day', here, next, ['used']),
  }),
});
