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
        // Whoever has answered the offer needs nothing of this until they ask for it.
        maybeOffer: async (fresh) => {
          const { guide: asked } = office.S.settings;
          if (asked ? asked.state === 'offered' : fresh) (await load()).offer();
        },
      },
    };
  },
});
