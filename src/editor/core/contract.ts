import { PlainError } from '../../base/core/plain_error.js';

/**
 * Defines the changes that the page of the 3D Workshop sends to the engine, and what the engine returns about an open
 * model. The page uses the types. The engine uses `engine/blender/edit/fields.json`, which `npx vitest run
 * src/editor/core/contract -u` writes from FIELDS.
 *
 * Lengths are in millimeters, angles in degrees. Z is up, and a model's front faces -Y. A part keeps its id for as
 * long as it exists, also after saving and reopening. The numbers of points and faces are only valid within one
 * snapshot. An edge is named by its two points.
 */
export type Vec = readonly [number, number, number];
/** A 4 × 4 matrix, row by row. Its last column is the translation. */
export type Matrix = readonly number[];

interface Kinds {
  id: string;
  /** Ids of parts: at least one, unless the change says that none means all. */
  ids: readonly string[];
  text: string;
  texts: readonly string[];
  number: number;
  flag: boolean;
  /** "#rrggbb" */
  color: string;
  colors: readonly string[];
  vec: Vec;
  matrix: Matrix;
  numbers: readonly number[];
  /** Edges, each as its two point numbers. */
  pairs: readonly (readonly [number, number])[];
  record: Readonly<Record<string, string | number | boolean>>;
  points: Readonly<Record<string, Vec>>;
  moves: readonly { readonly id: string; readonly matrix: Matrix }[];
}

/**
 * Every change with its fields. Words separated by | are the allowed values. A ? at the end marks an optional field.
 */
export const FIELDS = {
  // Changes to whole parts. The page shows the first three at once and sends them to the engine later.
  /**
   * Moves, rotates and scales parts. `matrix` is the new place in the world. A part can't be sheared, so shear is
   * applied to its points.
   */
  xform: { items: 'moves' },
  delete: { ids: 'ids' },
  /** `slot` is the number of the part's color to replace. Without it, the whole part becomes one color. */
  color: { ids: 'ids', color: 'color', slot: 'number?' },
  rename: { id: 'id', name: 'text' },
  /**
   * Copies parts and selects the copies. `by` is their distance from the originals. Without it, they are placed beside
   * the originals, where there is room.
   */
  duplicate: { ids: 'ids', by: 'vec?' },
  /** Mirrors the parts across their common center. `copy` keeps the originals. */
  mirror: { ids: 'ids', axis: 'x|y|z', copy: 'flag?' },
  /**
   * Adds a basic shape. `at` is the center of its bottom. Without `at`, it is placed on the plate, beside the other
   * parts.
   */
  add: {
    shape: 'box|cylinder|sphere|cone|ring|text',
    size: 'vec?',
    at: 'vec?',
    color: 'color?',
    text: 'text?',
    font: 'text?',
  },
  /**
   * Combines the part `id` with others. It keeps its id, name and colors. The parts in `with` are deleted, unless
   * `keep` is set. The same goes for the next two.
   */
  union: { id: 'id', with: 'ids', keep: 'flag?' },
  difference: { id: 'id', with: 'ids', keep: 'flag?' },
  intersect: { id: 'id', with: 'ids', keep: 'flag?' },
  join: { ids: 'ids' },
  bevel: { ids: 'ids', width: 'number', segments: 'number?', angle: 'number?' },
  /** `keep` is the share of faces to keep, 0.02 to 1. */
  simplify: { ids: 'ids', keep: 'number' },

  // Modifiers are changes that stay adjustable. A part lists its modifiers in `mods`.
  mod_add: {
    id: 'id',
    kind: 'mirror|array|bevel|thicken|smooth|simplify|twist|bend|taper|wire',
    settings: 'record?',
  },
  mod_set: { id: 'id', mod: 'text', settings: 'record' },
  mod_show: { id: 'id', mod: 'text', on: 'flag' },
  mod_move: { id: 'id', mod: 'text', to: 'number' },
  mod_apply: { id: 'id', mod: 'text' },
  mod_remove: { id: 'id', mod: 'text' },
  /** Turns parts into plain meshes, without modifiers or settings. */
  tomesh: { ids: 'ids' },
  /** `size` is the length of the new edges. */
  remesh: { ids: 'ids', size: 'number' },
  subdiv: { ids: 'ids', levels: 'number', smooth: 'flag?' },

  // Points, edges and faces.
  /** Moves points. Bytes: n point numbers (i32), then their n positions (3 × f32) in the part's own space. */
  verts: { id: 'id' },
  /**
   * Colors every face. Bytes: one index into `colors` (u16) for each face. `colors` replaces the part's list of
   * colors.
   */
  facemat: { id: 'id', colors: 'colors' },
  /** Changes the selected `points`, `edges` or `faces`. The response has the new selection in `msel`. */
  mesh: {
    id: 'id',
    do: 'extrude|inset|bevel|delete|dissolve|fill|merge|subdivide|loopcut|bridge|smooth|flatten|flip|separate',
    points: 'numbers?',
    edges: 'pairs?',
    faces: 'numbers?',
    amount: 'number?',
    segments: 'number?',
  },

  // Cutting and joining for print.
  /**
   * Where to cut is given in one of three ways:
   * - `at` and `normal`: one plane.
   * - `target`: a joint of a starter figure, such as "arm_l@shoulder".
   * - `bed` (width, depth, height): as many cuts as it takes until all pieces fit.
   *
   * Without `ids`, every part in the way is cut. The response lists the ids of the new parts in `info.pieces`.
   */
  cut: {
    ids: 'ids?',
    at: 'vec?',
    normal: 'vec?',
    target: 'text?',
    bed: 'vec?',
    join: 'pegs|magnets|flat',
    magnet: '6x2|8x3|10x2|10x3?',
  },
  /**
   * Adds a peg, a hole or a pocket for a magnet. `normal` points out of the surface. A peg grows in that direction,
   * the others go the opposite way.
   */
  joint: {
    id: 'id',
    kind: 'magnet|peg|hole',
    at: 'vec',
    normal: 'vec',
    magnet: '6x2|8x3|10x2|10x3?',
    dia: 'number?',
    depth: 'number?',
  },
  /** Rounds sharp edges: all of them, or only those at the top, at the bottom, or the upright ones. */
  round: {
    ids: 'ids',
    radius: 'number',
    edges: 'all|top|foot|upright?',
    shape: 'round|flat?',
  },

  // The Library.
  /**
   * Adds a Library design. `on` is the figure that wears or holds it. `replace` is an earlier design that it
   * replaces.
   */
  part: { part: 'text', params: 'record', plate: 'flag?', on: 'id?', replace: 'id?' },
  part_update: { id: 'id', params: 'record' },

  // Starter figures. The names of sliders are the ids in the part's `figure.sliders`.
  pose: { id: 'id', pose: 'text', hands: 'auto|open|relaxed|fist|grip?', sliders: 'record?' },
  skin: { id: 'id', color: 'color' },
  shape: { id: 'id', sliders: 'record' },
  expression: { id: 'id', face: 'neutral|smile|laugh|sad|angry|surprised|wink|sleepy', strength: 'number?' },
  /** Replaces everything that the figure wears with the named outfit. */
  dress: { id: 'id', outfit: 'text', colors: 'colors?' },
  /**
   * Makes a mini: a new part of kind `mini`, which is the figure with everything it wears as one printable body,
   * `height` tall, on a base. With `instead`, the mini replaces the figure. Deleting the mini then brings the figure
   * back.
   */
  minify: { id: 'id', height: 'number', base: 'none|round|square|hex', resin: 'flag?', instead: 'flag?' },

  // Shape tools.
  /**
   * Bends, twists, tapers or stretches parts along `axis`. For bend and twist, `amount` is in degrees over the whole
   * length. For taper and stretch, it is the factor at the far end, and 1 changes nothing.
   */
  deform: { ids: 'ids', kind: 'bend|twist|taper|stretch', axis: 'x|y|z', amount: 'number' },
  /**
   * Repeats parts. `step` is the gap between copies on a line or in a grid. `angle` is how many degrees of a circle
   * the copies fill.
   */
  repeat: {
    ids: 'ids',
    kind: 'line|grid|circle',
    axis: 'x|y|z',
    count: 'number',
    rows: 'number?',
    step: 'number?',
    radius: 'number?',
    angle: 'number?',
  },
  /**
   * Scatters copies of `id` over the surface of `on`, but not on its underside. `smallest` and `largest` limit their
   * random sizes: 1 is the size of the original.
   */
  scatter: { id: 'id', on: 'id', count: 'number', seed: 'number?', smallest: 'number?', largest: 'number?' },
  block: {
    shape: 'box|cylinder|sphere|cone|wedge',
    size: 'vec',
    at: 'vec?',
    turn: 'vec?',
    hole: 'flag',
    color: 'color?',
  },
  /** Cuts out these hole blocks, or all of them without `ids`. */
  hole_cut: { ids: 'ids?' },
  /**
   * Lines parts up. `low`, `middle` and `high` line them up with the first one. `spread` makes the gaps between them
   * equal. `plate` puts them down on the plate, and parts that stand on each other stay together. `plate_center` moves
   * all of them to the center of the plate.
   */
  align: { ids: 'ids', axis: 'x|y|z', to: 'low|middle|high|plate|spread|plate_center' },

  // Sculpting. The page sends the strokes themselves as `verts`.
  /**
   * Prepares a part for sculpting. Gives it a new surface with even faces of about `size`, which can lose detail. With
   * `split`, its larger faces are only split, which keeps the exact shape. `keep` does the same, but only for parts
   * with several colors or many faces.
   */
  sculpt_detail: { id: 'id', size: 'number', keep: 'flag?', split: 'flag?' },
  sculpt_cleanup: { id: 'id', do: 'holes|smooth|loose|all' },
  /**
   * Stores strokes in named layers, so that each layer can be weakened later. `amounts` are 0 to 1, one per name.
   *
   * Bytes: offsets (3 × f32) for every point, either of each layer in turn, or only of the last one if that is new.
   * Without bytes, only the amounts change.
   */
  sculpt_layers: { id: 'id', names: 'texts', amounts: 'numbers' },
  /**
   * Adds, removes, applies or shows levels of a surface, each finer than the one before. Large forms are sculpted on a
   * coarse level, and details on a fine one.
   */
  sculpt_levels: { id: 'id', do: 'add|remove|apply|show', level: 'number?' },
  /** Moves points of a coarser level, which also moves the finer ones. Bytes as in `verts`. */
  lv_light: { id: 'id', level: 'number' },
  /**
   * Adds resin supports wherever the model would hang in the air, or removes them. `gap` is the distance between
   * pillars, and `tip` the diameter of their tips. `lift` is how high the model is raised above the plate.
   */
  supports: { on: 'flag', gap: 'number?', tip: 'number?', lift: 'number?' },

  // Exact parts. Their kinds and dimensions are in the engine's cad_kinds.json.
  cad_new: { kind: 'text', values: 'record' },
  cad_rebuild: { id: 'id', values: 'record' },
  cad_hw_place: { hardware: 'text', size: 'text', at: 'vec?', hole: 'flag?' },

  // Motion and paint.
  /** Prepares an imported character for poses. Without `joints`, the engine finds its joints itself. */
  motion_rig: { id: 'id', joints: 'points?' },
  paint_finish: { ids: 'ids', finish: 'matte|silk|shiny|metal|wood|marble|glow|clear' },
  paint_layer: {
    id: 'id',
    do: 'add|remove|show|hide|up|down|amount',
    layer: 'text?',
    amount: 'number?',
    color: 'color?',
  },
  /** Puts a picture on the surface at `at`, `size` wide, with its top towards `up`. Bytes: RGBA, `width` × `height`. */
  paint_image: {
    id: 'id',
    width: 'number',
    height: 'number',
    at: 'vec',
    normal: 'vec',
    up: 'vec',
    size: 'number',
    name: 'text?',
  },
  /**
   * Turns pictures and layers into face colors, which a printer can print. `colors` is the largest number of colors.
   */
  paint_flatten: { id: 'id', colors: 'number' },
} as const;

type Choice<S extends string> = S extends `${infer A}|${infer B}` ? A | Choice<B> : S;
type Value<S extends string> = S extends keyof Kinds ? Kinds[S] : Choice<S>;
type Needed<F> = {
  [K in keyof F as F[K] extends `${string}?` ? never : K]: F[K] extends string ? Value<F[K]> : never;
};
type Extra<F> = {
  [K in keyof F as F[K] extends `${string}?` ? K : never]?: F[K] extends `${infer S}?` ? Value<S> : never;
};

export type OpName = keyof typeof FIELDS;
type WithBytes = 'verts' | 'facemat' | 'sculpt_layers' | 'lv_light' | 'paint_image';
/** One change to an open model, with the fields that FIELDS lists for it. */
export type Edit<N extends OpName = OpName> = {
  [K in N]: { readonly op: K } & Needed<(typeof FIELDS)[K]> &
    Extra<(typeof FIELDS)[K]> &
    (K extends WithBytes ? { readonly blob: Uint8Array } : unknown);
}[N];

/** A part of the open model, as the engine describes it. */
export interface ScenePart {
  id: string;
  name: string;
  /** What made the part, or what it is for. This decides which settings it has. */
  kind: 'mesh' | 'text' | 'design' | 'figure' | 'worn' | 'exact' | 'hole' | 'support' | 'mini';
  faces: number;
  points: number;
  /** The corners of its bounding box in the world. */
  low: Vec;
  high: Vec;
  /** The colors of its faces. The color number of a face is an index into this list. */
  colors: readonly string[];
  finish?: string;
  mods?: readonly {
    id: string;
    kind: string;
    on: boolean;
    settings: Record<string, string | number | boolean>;
  }[];
  design?: { part: string; params: Record<string, string | number | boolean> };
  /**
   * The owner has shaped or painted the part since it was made from its settings. Changing a setting makes it anew
   * and loses that.
   */
  byHand?: boolean;
  /** The settings of a starter figure. `body` is the starter that it comes from. */
  figure?: {
    body: string;
    pose: string;
    hands: string;
    skin: string;
    /** Its expression; an imported character has none. */
    face?: string;
    poses: readonly string[];
    /** Sliders for body shape and pose. `value` is the current position. */
    sliders: readonly {
      id: string;
      label: string;
      group: 'shape' | 'pose';
      min: number;
      max: number;
      value: number;
    }[];
    outfits: readonly string[];
  };
  /** The id of the figure that wears or holds this part. */
  on?: string;
  /** What to ask for in a shop, such as a screw. The part is shown in the model, but neither printed nor cut. */
  buy?: string;
  /** What has to be set in the slicer to print this part. */
  needs?: readonly ('solid_infill' | 'vase_mode')[];
  /**
   * The part consists of pieces that are printed inside each other and can move. A number is the scale of their gaps
   * in the mesh: 1 means as designed.
   */
  moves?: boolean | number;
  /** The part was cut off another one, to be printed by itself. */
  piece?: boolean;
  /** The number of the plate that the part belongs to, if the model takes several. */
  plate?: number;
  /** Ids of hidden parts that this one replaces. The project file keeps them. */
  instead_of?: readonly string[];
  /** The text and font of 3D text. `cad_rebuild` changes them, as it changes the dimensions of an exact part. */
  letters?: { text: string; font: string };
  exact?: { kind: string; values: Record<string, string | number | boolean> };
  /**
   * Paint layers, lowest first. In the GLB for the page, a picture is a node below its part, marked by
   * `extras.layer`.
   */
  layers?: readonly { id: string; name: string; on: boolean; amount: number; color?: string }[];
  strokes?: readonly { name: string; amount: number }[];
  /** Sculpting levels: how many there are, and which one is shown. */
  levels?: { count: number; now: number };
}

/** Whether the part is printed. Holes are cut out, and screws are bought. */
export const isPrinted = ({ kind, buy }: ScenePart) => kind !== 'hole' && !buy;

/**
 * Whether the part is printed and belongs to the model itself. Resin supports don't, because they are made anew when
 * the model changes.
 */
export const isModel = (part: ScenePart) => isPrinted(part) && part.kind !== 'support';

/** The selection after a `mesh` change. */
export interface MeshSelection {
  id: string;
  points: readonly number[];
  faces: readonly number[];
}

/**
 * The editable surface of one part. The engine writes it as little-endian bytes:
 * - a header of 32 bytes: the text "PLMM", then as u32 the number 1, the numbers of points, corners, faces and
 *   triangles, and two zeros
 * - the position of each point (3 × f32), in the part's own space
 * - the point number of each corner (i32)
 * - the number of corners of each face (u16)
 * - the color number of each face (u16)
 * - the triangles (3 × i32)
 *
 * The engine alone decides how a face is split into triangles. A face with four corners is split from its first to
 * its third corner. For larger faces, the triangles are listed, face by face.
 */
export interface EditMesh {
  places: Float32Array;
  corners: Int32Array;
  sizes: Uint16Array;
  colors: Uint16Array;
  /** Only of the faces with more than four corners. */
  triangles: Int32Array;
}

export function readMesh(bytes: Uint8Array): EditMesh {
  // Typed arrays need bytes that start at a multiple of four. If these don't, copy them.
  const own = bytes.byteOffset % 4 ? bytes.slice() : bytes;
  const head = new DataView(own.buffer, own.byteOffset, own.byteLength);
  const [points, corners, faces, large] = [8, 12, 16, 20].map((at) => head.getUint32(at, true)) as [
    number,
    number,
    number,
    number,
  ];
  const length = 32 + 12 * points + 4 * corners + 4 * faces + 12 * large;
  if (head.getUint32(0, true) !== 0x4d4d4c50 || own.byteLength !== length)
    throw new PlainError("That part's surface couldn't be read. Try again.");
  let at = own.byteOffset + 32;
  const places = new Float32Array(own.buffer, at, points * 3);
  const cornerPoints = new Int32Array(own.buffer, (at += points * 12), corners);
  const sizes = new Uint16Array(own.buffer, (at += corners * 4), faces);
  const colors = new Uint16Array(own.buffer, (at += faces * 2), faces);
  const triangles = new Int32Array(own.buffer, at + faces * 2, large * 3);
  return { places, corners: cornerPoints, sizes, colors, triangles };
}

/** Returns the bytes for `verts` and `lv_light`. */
export function movedPoints(numbers: ArrayLike<number>, places: ArrayLike<number>): Uint8Array {
  const bytes = new Uint8Array(numbers.length * 16);
  new Int32Array(bytes.buffer, 0, numbers.length).set(numbers);
  new Float32Array(bytes.buffer, numbers.length * 4).set(places);
  return bytes;
}
