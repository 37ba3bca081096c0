import { dataFile, record, some } from '../../base/core/data_file.js';

export const SAVED_PRINTERS = dataFile({
  name: 'printers.json',
  damaged: 'saved printers',
  backup: false,
  holds: ({ printers }) => [some(printers, 'saved printer')],
  accepts: record(['printers']),
});

export const PRINTS = dataFile({
  name: 'prints.json',
  damaged: 'record of prints',
  backup: false,
  accepts: record(['prints']),
});
