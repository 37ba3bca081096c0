import ClipperLib from 'clipper-lib';

const { Clipper, ClipperOffset, ClipType, EndType, JoinType, PolyFillType, PolyTree, PolyType } = ClipperLib;

/** A point in micrometers, with y pointing down. */
export interface IntPoint {
  X: number;
  Y: number;
}
/** A closed outline; its last point does not repeat the first. */
export type Path = IntPoint[];
/**
 * Closed outlines that never touch each other, filled by the nonzero rule. Outer edges run clockwise on screen, and
 * holes counterclockwise.
 */
export type Shape = Path[];

export type Join = 'round' | 'miter' | 'square';
export type Cap = 'round' | 'butt' | 'square';

/** Units per millimeter. */
export const K = 1000;
/** Greatest distance, in mm, of a polygon from the curve that it approximates. */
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

/** Runs one boolean operation. The result is a valid `Shape`, even if the paths overlapped or touched. */
export function run(kind: keyof typeof KINDS, subject: Shape, clip: Shape = [], evenOdd = false): Shape {
  const rule = evenOdd ? PolyFillType.pftEvenOdd : PolyFillType.pftNonZero;
  const out: Shape = [];
  clipper(subject.filter(hasArea), clip.filter(hasArea), true).Execute(KINDS[kind], out, rule, rule);
  return out.filter(hasArea);
}

/** An outline with the holes or islands inside it. */
export interface Nested {
  path: Path;
  hole: boolean;
  inside: Nested[];
}

/** Returns the union of the paths as a tree: each outline contains those inside it. */
export function nest(paths: Shape, strict = false): Nested[] {
  const tree = new PolyTree();
  const rule = PolyFillType.pftNonZero;
  clipper(paths.filter(hasArea), [], strict).Execute(ClipType.ctUnion, tree, rule, rule);
  const walk = (node: ClipperLib.PolyNode): Nested[] =>
    node.Childs().map((child) => ({ path: child.Contour(), hole: child.IsHole(), inside: walk(child) }));
  return walk(tree);
}

/** Returns the area in square micrometers. Negative for a hole. */
export function signedArea(path: Path): number {
  return Clipper.Area(path);
}

/** Removes points that change their outline by less than `distance` units. */
export function simplify(paths: Shape, distance: number): Shape {
  return Clipper.CleanPolygons(paths, distance).filter(hasArea);
}

/**
 * Points that change an outline by less than this are removed before an offset. Each point gets an arc of its own,
 * and approximated curves have so many points that this would take too long.
 */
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
