import { addFeature } from '../../office/page/api.js';

addFeature({
  buttons: [
    {
      id: 'cutBtn',
      label: 'Cut files',
      title: 'Cut files: ready-made Cricut, Silhouette and laser files you fill in with your own words',
      open: async () => (await import('./library.js')).open(),
    },
  ],
});
