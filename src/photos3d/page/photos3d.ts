import { addFeature } from '../../office/page/api.js';

addFeature({
  create: (office) => ({
    photos: { open: async (item) => (await import('./photo_box.js')).openPhotos(office, item) },
  }),
});
