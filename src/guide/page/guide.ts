import { addFeature } from '../../office/page/api.js';
import type { Guide } from './run.js';

addFeature({
  create(office) {
    let guide: Guide | null = null;
    const load = async () => (guide ??= (await import('./run.js')).makeGuide(office));
    return {
      guide: {
        start: async () => (await load()).start(),
        running: () => guide?.running() ?? false,
        // Owners who have answered the offer don't need the rest of the guide, so it isn't loaded.
        maybeOffer: async (fresh) => {
          const { guide: asked } = office.S.settings;
          if (asked ? asked.state === 'offered' : fresh) (await load()).offer();
        },
      },
    };
  },
});
