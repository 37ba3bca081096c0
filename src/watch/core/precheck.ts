/** The free check on this computer compares small gray pictures of this size. */
export const PW = 160;
export const PH = 120;

const EDGE_T = 64;
/** Thresholds: `noiseAbs` is a share of the picture, `noiseRel` a factor, and the others are gray values up to 255. */
export const T = Object.freeze({ same: 1.5, sameAi: 2.5, dark: 14, noiseAbs: 0.05, noiseRel: 1.6, big: 42 });

export type Frame = Uint8Array | Uint8ClampedArray;

export interface PrecheckResult {
  mean: number;
  /** Share of the picture that is edges. */
  edges: number;
  refEdges: number | null;
  diffPrev: number;
  diffRef: number;
  diffAi: number;
  same: boolean;
  sameAsAi: boolean;
  /** The AI should look at this early. */
  flag: boolean;
  why: 'dark' | 'noise' | 'big_change' | null;
}

export function toGray(rgba: ArrayLike<number> | null | undefined, w = PW, h = PH): Uint8Array {
  const out = new Uint8Array(w * h);
  if (!rgba || rgba.length < 4 * w * h) return out;
  for (let i = 0, at = 0; i < out.length; i++, at += 4)
    out[i] = (77 * rgba[at] + 150 * rgba[at + 1] + 29 * rgba[at + 2]) >> 8;
  return out;
}

export function stats(g: Frame, w = PW, h = PH): { mean: number; edges: number } {
  let sum = 0;
  for (let i = 0; i < g.length; i++) sum += g[i];
  let edges = 0;
  for (let y = 1; y < h - 1; y++)
    for (let x = 1, i = y * w + 1; x < w - 1; x++, i++) {
      const corners = g[i - w + 1] - g[i + w - 1];
      const others = g[i + w + 1] - g[i - w - 1];
      const across = corners + others + 2 * (g[i + 1] - g[i - 1]);
      const down = others - corners + 2 * (g[i + w] - g[i - w]);
      if (Math.abs(across) + Math.abs(down) > EDGE_T) edges++;
    }
  return { mean: g.length ? sum / g.length : 0, edges: edges / Math.max(1, (w - 2) * (h - 2)) };
}

/** The mean difference of two frames, or Infinity if there is nothing to compare. */
export function diff(a: Frame | null | undefined, b: Frame | null | undefined): number {
  if (!a?.length || a.length !== b?.length) return Infinity;
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += Math.abs(a[i] - b[i]);
  return sum / a.length;
}

/**
 * Compares the current frame with the one before, the last good one and the last one that the AI saw. What the AI has
 * already seen isn't flagged again: otherwise a mess would send it a picture every 45 seconds.
 */
export function precheck(
  cur: Frame,
  prev?: Frame | null,
  ref?: Frame | null,
  ai?: Frame | null,
): PrecheckResult {
  const now = stats(cur);
  const good = ref ? stats(ref) : null;
  const seen = ai ? stats(ai) : null;
  const diffPrev = diff(cur, prev);
  const diffRef = diff(cur, ref);
  const diffAi = diff(cur, ai);

  let why: PrecheckResult['why'] = null;
  let flag = false;
  if (now.mean < T.dark) {
    flag = !(seen && seen.mean < T.dark);
    why = 'dark';
  } else if (good && now.edges > good.edges + T.noiseAbs && now.edges > good.edges * T.noiseRel) {
    flag = !(seen && now.edges <= seen.edges + T.noiseAbs);
    why = 'noise';
  } else if (good && diffRef > T.big && (!seen || diffAi > T.big)) {
    flag = true;
    why = 'big_change';
  }
  return {
    ...now,
    refEdges: good?.edges ?? null,
    diffPrev,
    diffRef,
    diffAi,
    same: diffPrev < T.same,
    sameAsAi: diffAi < T.sameAi,
    flag,
    why: flag ? why : null,
  };
}
