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

type Side = 'below' | 'above' | 'right' | 'left' | 'over';

/** In a small window, or at a large size of text, nothing is free: the corner or edge that covers least of the ring. */
function leastOver(ring: Box, tip: { width: number; height: number }, wide: number, high: number) {
  const [far, low] = [wide - MARGIN - tip.width, high - MARGIN - tip.height];
  const shared = (from: number, size: number, other: number, long: number) =>
    Math.max(0, Math.min(from + size, other + long) - Math.max(from, other));
  const covered = ({ left, top }: { left: number; top: number }) =>
    shared(left, tip.width, ring.left, ring.width) * shared(top, tip.height, ring.top, ring.height);
  const places = [low, MARGIN].flatMap((top) =>
    [(MARGIN + far) / 2, MARGIN, far].map((left) => ({ left, top, side: 'over' as const })),
  );
  return places.reduce((best, place) => (covered(place) < covered(best) ? place : best));
}

/**
 * Where the tip stands so that it covers nothing that matters: beside the ring, or beside the box that the ring lies in,
 * whose words the owner has to read.
 */
export function besideRing(
  ring: Box,
  tip: { width: number; height: number },
  wide: number,
  high: number,
  around?: Box,
): { left: number; top: number; side: Side } {
  const across = within(ring.left + ring.width / 2 - tip.width / 2, wide - tip.width);
  // Beside something tall it stands at one end: the model in the middle stays in sight.
  const ends = [ring.top, bottom(ring) - tip.height];
  const far = (top: number) => Math.abs(top + tip.height / 2 - high / 2);
  const updown = within(
    ring.height > tip.height
      ? ends.reduce((one, other) => (far(other) > far(one) ? other : one))
      : ring.top + ring.height / 2 - tip.height / 2,
    high - tip.height,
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
