import { addFeature } from '../../office/page/api.js';
import { close, ST } from './state.js';

declare global {
  var PLM_CUTLIB: { open(): Promise<void>; close(): void; state(): typeof ST };
}

const open = async () => (await import('./library.js')).open();

globalThis.PLM_CUTLIB = { open, close, state: () => ST };

addFeature({
  buttons: [
    {
      id: 'cutBtn',
      label: 'Cut files',
      title: 'Cut files: ready-made Cricut, Silhouette and laser files you fill in with your own words',
      open,
    },
  ],
});
