export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const MARGIN = 8;
const GAP = 14;
const RING = 6;

const right = (box: Box) => box.left + box.width;
const bottom = (box: Box) => box.top + box.height;
const within = (value: number, most: number) => Math.max(MARGIN, Math.min(value, most - MARGIN));

/** Returns the ring around the target. The ring stays inside the window. */
export function ringAround(target: Box, wide: number, high: number): Box {
  const left = Math.max(2, target.left - RING);
  const top = Math.max(2, target.top - RING);
  return {
    left,
    top,
    width: Math.min(wide - 2, right(target) + RING) - left,
    height: Math.min(high - 2, bottom(target) + RING) - top,
  };
}

function overlap(box: Box, by: Box): number {
  const across = Math.min(right(box), right(by)) - Math.max(box.left, by.left);
  const down = Math.min(bottom(box), bottom(by)) - Math.max(box.top, by.top);
  return Math.max(0, across) * Math.max(0, down);
}

type Side = 'below' | 'above' | 'right' | 'left' | 'over';

/**
 * Returns the place at the window's edge where the tip covers the least of the ring. Used if the tip fits nowhere
 * beside the ring, as in a small window or with large text.
 */
function leastCoveringPlace(ring: Box, tip: { width: number; height: number }, wide: number, high: number) {
  const [far, low] = [wide - MARGIN - tip.width, high - MARGIN - tip.height];
  const places = [low, MARGIN].flatMap((top) =>
    [(MARGIN + far) / 2, MARGIN, far].map((left) => ({ left, top, side: 'over' as const })),
  );
  const hides = (place: { left: number; top: number }) => overlap(ring, { ...place, ...tip });
  return places.reduce((best, place) => (hides(place) < hides(best) ? place : best));
}

/**
 * Returns a place for the tip where it covers nothing important. It goes next to the ring, or next to `around`: a box
 * with text that the owner has to read. It also avoids the `model`, because the owner wants to see how it changes.
 */
export function besideRing(
  ring: Box,
  tip: { width: number; height: number },
  wide: number,
  high: number,
  { around, model }: { around?: Box; model?: Box } = {},
): { left: number; top: number; side: Side } {
  const across = within(ring.left + ring.width / 2 - tip.width / 2, wide - tip.width);
  const level = within(ring.top + ring.height / 2 - tip.height / 2, high - tip.height);
  const hides = (top: number) => (model ? overlap(model, { left: model.left, top, ...tip }) : 0);
  const sideTop = [level, ring.top, bottom(ring) - tip.height, MARGIN].reduce((best, top) =>
    hides(top) < hides(best) ? top : best,
  );
  const places: { left: number; top: number; side: Side }[] = [
    ...(around
      ? [
          { left: across, top: bottom(around) + GAP, side: 'below' as const },
          { left: across, top: around.top - GAP - tip.height, side: 'above' as const },
        ]
      : []),
    { left: across, top: bottom(ring) + GAP, side: 'below' },
    { left: across, top: ring.top - GAP - tip.height, side: 'above' },
    { left: right(ring) + GAP, top: sideTop, side: 'right' },
    { left: ring.left - GAP - tip.width, top: sideTop, side: 'left' },
  ];
  const fits = places.find(
    ({ left, top }) =>
      left >= MARGIN &&
      top >= MARGIN &&
      left + tip.width <= wide - MARGIN &&
      top + tip.height <= high - MARGIN,
  );
  const { left, top, side } = fits ?? leastCoveringPlace(ring, tip, wide, high);
  return { left: Math.round(left), top: Math.round(top), side };
}
