import type { Values } from '../../src/studio/core/values.js';
import type { Samples } from './samples.js';

interface Example {
  values?: Values;
  /** Another project file than the usual one. */
  open?: string;
  /** A file of the result that shows it better than its preview. */
  picture?: string;
}

/** What the cards show, where the defaults alone don't say it best. */
export const EXAMPLES: Record<string, (samples: Samples) => Example> = {
  logo_reveal: () => ({ values: { aspect: 'wide' } }),
  ring_maker: () => ({ values: { stone: 'round' } }),
  product_mockup: () => ({ values: { background: 'wood', angles: '2' } }),
  charm_bobble: () => ({ values: { kind: 'bobblehead', name: 'Biscuit' } }),
  mascot: () => ({ values: { name: 'Foxy', video: false } }),
  add_text: () => ({ values: { text: 'Ava', height: 12 } }),
};
