import type { Values } from '../../src/studio/core/values.js';
import type { Samples } from './samples.js';

interface Example {
  values?: Values;
  /** A different .blend file than this maker usually works on. */
  open?: string;
  /** A file of the result to show on the card instead of the preview. */
  picture?: string;
  /** The number of the picture to show on the card. Without it, the first one. */
  shot?: number;
  /** Lower quality for videos, which take long at full size. */
  quality?: { scale: number; samples: number };
}

/** The examples on the makers' cards, for makers whose default values don't make a good picture. */
export const EXAMPLES: Record<string, (samples: Samples) => Example> = {
  logo_maker: ({ logo }) => ({ values: { image: logo.cat } }),
  cut_files: ({ logo }) => ({ values: { image: logo.cat, contour: true } }),
  stencil: ({ logo }) => ({ values: { image: logo.cat } }),
  logo_reveal: () => ({ values: { aspect: 'wide' }, quality: { scale: 0.42, samples: 0.6 }, shot: 101 }),
  ring_maker: () => ({ values: { stone: 'round' } }),
  product_mockup: ({ logo }) => ({ values: { background: 'wood', angles: '2', image: logo.png } }),
  charm_bobble: () => ({ values: { kind: 'bobblehead', name: 'Biscuit' } }),
  mascot: () => ({ values: { name: 'Foxy', video: false }, shot: 3 }),
  packaging: ({ logo }) => ({ values: { image: logo.png, background: 'wood' } }),
  split_model: ({ things }) => ({
    values: { bed: 'custom', bed_w: 60, bed_d: 70, bed_h: 80 },
    open: things.tower.blend,
  }),
  fix_model: ({ things }) => ({ open: things.tower.blend, shot: 1 }),
  filament_preview: ({ things }) => ({
    values: { finish: 'silk', colors: '2', color1: '#d9a62e', color2: '#7a3fb8' },
    open: things.mascot.blend,
  }),
  color_3mf: () => ({ shot: 1 }),
  helmet_fit: () => ({ values: { bed: 'mini', join: 'pegs' } }),
  viewer_html: ({ things }) => ({ open: things.mascot.blend }),
  ar_files: ({ things }) => ({ open: things.mascot.blend }),
  terrain: () => ({
    values: { shape: 'round', color_bands: true, color: '#8aa653', exaggeration: 2, area_km: 38 },
  }),
  add_text: () => ({ values: { text: 'Ava', height: 12 } }),
};
