import ClipperLib from 'clipper-lib';

const { Clipper, ClipperOffset, ClipType, EndType, JoinType, PolyFillType, PolyTree, PolyType } = ClipperLib;

/** A point in micrometres, y pointing down. */
export interface IntPoint {
  X: number;
  Y: number;
}
/** A closed outline; its last point does not repeat the first. */
export type Path = IntPoint[];
/**
 * Closed outlines that fill by the non-zero rule and never touch each other: outer edges run clockwise on
 * screen, holes the other way.
 */
export type Shape = Path[];

export type Join = 'round' | 'miter' | 'square';
export type Cap = 'round' | 'butt' | 'square';

/** Units per millimetre. */
export const K = 1000;
/** How far, in mm, a flattened curve or rounded corner may stray from the true one. */
export const TOL = 0.02;
const ARC_TOLERANCE = TOL * K * 0.5;

const KINDS = {
  union: ClipType.ctUnion,
  diff: ClipType.ctDifference,
  inter: ClipType.ctIntersection,
  xor: ClipType.ctXor,
};
const JOINS = { round: JoinType.jtRound, miter: JoinType.jtMiter, square: JoinType.jtSquare };
const CAPS = { round: EndType.etOpenRound, butt: EndType.etOpenButt, square: EndType.etOpenSquare };

const hasArea = (path: Path): boolean => path.length > 2;

function clipper(subject: Shape, clip: Shape, strict: boolean): ClipperLib.Clipper {
  const c = new Clipper();
  c.StrictlySimple = strict;
  if (subject.length > 0) c.AddPaths(subject, PolyType.ptSubject, true);
  if (clip.length > 0) c.AddPaths(clip, PolyType.ptClip, true);
  return c;
}

/** One boolean operation. Its result is a clean shape. */
export function run(kind: keyof typeof KINDS, subject: Shape, clip: Shape = [], evenOdd = false): Shape {
  const rule = evenOdd ? PolyFillType.pftEvenOdd : PolyFillType.pftNonZero;
  const out: Shape = [];
  clipper(subject.filter(hasArea), clip.filter(hasArea), true).Execute(KINDS[kind], out, rule, rule);
  return out.filter(hasArea);
}

/** An outline and, inside it, its holes or islands. */
export interface Nested {
  path: Path;
  hole: boolean;
  inside: Nested[];
}

/** The union of the paths, as outlines within outlines. */
export function nest(paths: Shape, strict = false): Nested[] {
  const tree = new PolyTree();
  const rule = PolyFillType.pftNonZero;
  clipper(paths.filter(hasArea), [], strict).Execute(ClipType.ctUnion, tree, rule, rule);
  const walk = (node: ClipperLib.PolyNode): Nested[] =>
    node.Childs().map((child) => ({ path: child.Contour(), hole: child.IsHole(), inside: walk(child) }));
  return walk(tree);
}

/** Square micrometres; negative for a hole. */
export function signedArea(path: Path): number {
  return Clipper.Area(path);
}

/** Drops points that add less than `distance` units to their outline. */
export function simplify(paths: Shape, distance: number): Shape {
  return Clipper.CleanPolygons(paths, distance).filter(hasArea);
}

/** Every corner grows an arc of its own, and they all have to be united: a flattened curve has far too many. */
const OFFSET_DETAIL = 0.01 * K;

export function offsetPaths(s: Shape, units: number, join: Join, arcTolerance = ARC_TOLERANCE): Shape {
  const grown = new ClipperOffset(join === 'miter' ? 3 : 2, arcTolerance);
  const out: Shape = [];
  grown.AddPaths(simplify(s, OFFSET_DETAIL), JOINS[join], EndType.etClosedPolygon);
  grown.Execute(out, units);
  return run('union', out);
}

export function strokePath(line: Path, units: number, join: Join, cap: Cap | 'closed'): Shape {
  const pen = new ClipperOffset(3, ARC_TOLERANCE);
  const out: Shape = [];
  pen.AddPath(line, JOINS[join], cap === 'closed' ? EndType.etClosedLine : CAPS[cap]);
  pen.Execute(out, units / 2);
  return run('union', out);
}
