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

/** The ring around what is pointed at, inside the window. */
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

/** How much of one box the other hides. */
function covered(box: Box, by: Box): number {
  const across = Math.min(right(box), right(by)) - Math.max(box.left, by.left);
  const down = Math.min(bottom(box), bottom(by)) - Math.max(box.top, by.top);
  return Math.max(0, across) * Math.max(0, down);
}

type Side = 'below' | 'above' | 'right' | 'left' | 'over';

/** In a small window, or at a large size of text, nothing is free: the corner or edge that covers least of the ring. */
function leastOver(ring: Box, tip: { width: number; height: number }, wide: number, high: number) {
  const [far, low] = [wide - MARGIN - tip.width, high - MARGIN - tip.height];
  const places = [low, MARGIN].flatMap((top) =>
    [(MARGIN + far) / 2, MARGIN, far].map((left) => ({ left, top, side: 'over' as const })),
  );
  const hides = (place: { left: number; top: number }) => covered(ring, { ...place, ...tip });
  return places.reduce((best, place) => (hides(place) < hides(best) ? place : best));
}

/**
 * Where the tip stands so that it covers nothing that matters: beside the ring, or beside the box `around` it, whose words
 * the owner has to read, and off the `model` that they shall judge.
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
  const hides = (top: number) => (model ? covered(model, { left: model.left, top, ...tip }) : 0);
  const updown = [level, ring.top, bottom(ring) - tip.height, MARGIN].reduce((best, top) =>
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
    { left: right(ring) + GAP, top: updown, side: 'right' },
    { left: ring.left - GAP - tip.width, top: updown, side: 'left' },
  ];
  const fits = places.find(
    ({ left, top }) =>
      left >= MARGIN &&
      top >= MARGIN &&
      left + tip.width <= wide - MARGIN &&
      top + tip.height <= high - MARGIN,
  );
  const { left, top, side } = fits ?? leastOver(ring, tip, wide, high);
  return { left: Math.round(left), top: Math.round(top), side };
}
