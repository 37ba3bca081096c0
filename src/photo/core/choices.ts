/** What a computer can do. This decides which model it runs, and how large the results may be. */
export interface AiPower {
  webgpu?: boolean;
  cores?: number;
  memGB?: number;
}

export const PRESETS = Object.freeze({
  etsy_square: { w: 2000, h: 2000, label: 'Etsy square 2000 × 2000' },
  etsy_landscape: { w: 2700, h: 2025, label: 'Etsy 4:3 2700 × 2025' },
  original: null,
});

/** The longest side that an enlarged picture may have, in pixels. */
export const ENLARGE_MAX_SIDE = 16000;

/**
 * The model called 'Best edges'. It needs gigabytes of graphics memory. Only a test run shows whether a computer has
 * enough.
 */
export const BEST_EDGES = 'birefnet-lite';

const BEST = [BEST_EDGES, 'isnet', 'u2netp'];
const FAST = ['u2netp', 'isnet', BEST_EDGES];
const MIDDLE = ['isnet', 'u2netp', BEST_EDGES];

export function pickCutoutModel(device: AiPower, available: readonly string[], wish?: string): string | null {
  const slow = (device.cores ?? 0) < 4 || (device.memGB ?? 0) < 6;
  const order = wish === 'fast' ? FAST : wish === 'best' ? BEST : slow ? FAST : device.webgpu ? BEST : MIDDLE;
  return order.find((id) => available.includes(id)) ?? null;
}

export function pickEnlargeModel(
  device: AiPower,
  available: readonly string[],
  wish?: string,
): string | null {
  if (wish === 'best' && device.webgpu && available.includes('esrgan-x4plus')) return 'esrgan-x4plus';
  return available.includes('esrgan-x4v3') ? 'esrgan-x4v3' : null;
}

export function pickRuntime(device: AiPower): 'ort-gpu' | 'ort-cpu' {
  return device.webgpu ? 'ort-gpu' : 'ort-cpu';
}

interface EnlargeTarget {
  ok: boolean;
  ow: number;
  oh: number;
  mp: number;
  scale: number;
  /** The largest factor that would stay within the limit. */
  fit?: number;
}

export function enlargeTarget(w: number, h: number, wish: number, limitMP: number): EnlargeTarget {
  const scale = wish === 2 ? 2 : 4;
  const [ow, oh] = [w * scale, h * scale];
  const target = { ok: true, ow, oh, mp: (ow * oh) / 1e6, scale };
  if (ow <= ENLARGE_MAX_SIDE && oh <= ENLARGE_MAX_SIDE && target.mp <= limitMP) return target;
  return { ...target, ok: false, fit: Math.floor(Math.sqrt((limitMP * 1e6) / (w * h)) * 10) / 10 };
}

/**
 * Returns the largest size of an enlarged picture, in megapixels. It may use half of the free memory, at 9 MB per
 * megapixel.
 */
export function maxOutMP(freeMB: number): number {
  return Math.min(64, Math.max(4, Math.floor((freeMB * 0.5) / 9)));
}
