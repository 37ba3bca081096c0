import { PlainError } from '../../base/core/plain_error.js';

/**
 * What the 3D Workshop page and the engine's scripts say to each other about an open model. Both sides go by
 * this file: the page through the types, the engine through `engine/blender/edit/fields.json`, which is
 * written from FIELDS (`npx vitest run src/editor/core/contract -u`).
 *
 * Lengths are millimetres, angles degrees. Z is up, a model's front looks towards -Y. A part id stays the
 * same for as long as the part exists, through snapshots, saves and reopening. Point and face numbers hold
 * within one snapshot; an edge is named by its two points.
 */
export type Vec = readonly [number, number, number];
/** 4 by 4, row after row; the last column moves. */
export type Matrix = readonly number[];

interface Kinds {
  id: string;
  /** At least one part, unless the operation says that none means all. */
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
  /** Settings by name, each a text, a number or a flag. */
  record: Readonly<Record<string, string | number | boolean>>;
  points: Readonly<Record<string, Vec>>;
  moves: readonly { readonly id: string; readonly matrix: Matrix }[];
}

/** Words parted by | are a choice; a ? at the end marks a field that may be left out. */
export const FIELDS = {
  // Parts as wholes. The first three are what the page shows at once and sends later.
  /** A part's new place in the world, with its turn and size. A slant goes into its points. */
  xform: { items: 'moves' },
  delete: { ids: 'ids' },
  /** `slot` recolors one of the part's colors; without it the whole part becomes one color. */
  color: { ids: 'ids', color: 'color', slot: 'number?' },
  rename: { id: 'id', name: 'text' },
  /** Copies are selected afterwards. Without `by` they stand beside the originals, where there is room. */
  duplicate: { ids: 'ids', by: 'vec?' },
  /** Around the middle of the parts together; `copy` keeps the originals. */
  mirror: { ids: 'ids', axis: 'x|y|z', copy: 'flag?' },
  /** Stands on the plate, beside what is there, unless `at` (the middle of its foot) is given. */
  add: {
    shape: 'box|cylinder|sphere|cone|ring|text',
    size: 'vec?',
    at: 'vec?',
    color: 'color?',
    text: 'text?',
    font: 'text?',
  },
  /** The first part keeps its id, name and colors; `keep` leaves the others in place. */
  union: { id: 'id', with: 'ids', keep: 'flag?' },
  difference: { id: 'id', with: 'ids', keep: 'flag?' },
  intersect: { id: 'id', with: 'ids', keep: 'flag?' },
  join: { ids: 'ids' },
  bevel: { ids: 'ids', width: 'number', segments: 'number?', angle: 'number?' },
  /** `keep` is the share of faces to keep, 0.02 to 1. */
  simplify: { ids: 'ids', keep: 'number' },

  // Modifiers: changes that stay adjustable. A part lists them in `mods`.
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
  /** Modifiers and settings become plain geometry. */
  tomesh: { ids: 'ids' },
  /** `size`: the length of the new edges. */
  remesh: { ids: 'ids', size: 'number' },
  subdiv: { ids: 'ids', levels: 'number', smooth: 'flag?' },

  // Points, edges and faces.
  /** Bytes: n point numbers (i32), then n places (3 × f32) in the part's own space. */
  verts: { id: 'id' },
  /** Bytes: one color number (u16) for each face; `colors` is the part's whole new list. */
  facemat: { id: 'id', colors: 'colors' },
  /** What is selected goes in `points`, `edges` or `faces`; the answer's `msel` is the new selection. */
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
   * One cut through `at` along `normal`; or `target`, a joint of a starter figure such as "arm_l@shoulder"; or
   * `bed` (width, depth, height): as many cuts as it takes to fit. No `ids` cuts every part it meets.
   * The answer's `info.pieces` lists the new parts' ids.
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
  /** `normal` looks out of the surface. A peg grows there, a pocket or hole goes in. */
  joint: {
    id: 'id',
    kind: 'magnet|peg|hole',
    at: 'vec',
    normal: 'vec',
    magnet: '6x2|8x3|10x2|10x3?',
    dia: 'number?',
    depth: 'number?',
  },
  /** `edges`: every sharp edge, or those of the top, the foot, or the upright ones. */
  round: {
    ids: 'ids',
    radius: 'number',
    edges: 'all|top|foot|upright?',
    shape: 'round|flat?',
  },

  // The Library.
  /** `on`: the figure that wears or holds it. `replace`: the placed design whose place it takes. */
  part: { part: 'text', params: 'record', plate: 'flag?', on: 'id?', replace: 'id?' },
  part_update: { id: 'id', params: 'record' },

  // Starter figures. Slider names are those of `figure.sliders` in the part's record.
  pose: { id: 'id', pose: 'text', hands: 'auto|open|relaxed|fist|grip?', sliders: 'record?' },
  skin: { id: 'id', color: 'color' },
  shape: { id: 'id', sliders: 'record' },
  expression: { id: 'id', face: 'neutral|smile|laugh|sad|angry|surprised|wink|sleepy', strength: 'number?' },
  /** Takes off what it wears and puts on the named set. */
  dress: { id: 'id', outfit: 'text', colors: 'colors?' },
  /**
   * The figure with all it wears as one printable body, `height` tall, on a base; a part of its own marked `mini`.
   * `instead`: in the figure's place. Deleting the mini brings the figure back.
   */
  minify: { id: 'id', height: 'number', base: 'none|round|square|hex', resin: 'flag?', instead: 'flag?' },

  // Shape tools.
  /**
   * `axis`: the way the shape is long. `amount`: degrees over its whole length for bend and twist; for taper and
   * stretch the factor at the far end, 1 for none.
   */
  deform: { ids: 'ids', kind: 'bend|twist|taper|stretch', axis: 'x|y|z', amount: 'number' },
  /** `step`: the gap between copies on a line or in a grid; `angle`: how far a circle goes round. */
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
  /** Copies of `id` over the surface of `on`, standing on it. */
  scatter: { id: 'id', on: 'id', count: 'number', seed: 'number?', smallest: 'number?', largest: 'number?' },
  block: {
    shape: 'box|cylinder|sphere|cone|wedge',
    size: 'vec',
    at: 'vec?',
    turn: 'vec?',
    hole: 'flag',
    color: 'color?',
  },
  /** Without `ids`: every hole block. */
  hole_cut: { ids: 'ids?' },
  /** `plate` sets each down; `spread` shares the gaps evenly; else against the first part. */
  align: { ids: 'ids', axis: 'x|y|z', to: 'low|middle|high|plate|spread|plate_center' },

  // Sculpting. Strokes come back as `verts`; these are the steps around them.
  /**
   * Faces of about `size` to sculpt on: even ones. With `keep` larger ones are split and all detail stays; `split` does so
   * always, and leaves the shape exactly as it is.
   */
  sculpt_detail: { id: 'id', size: 'number', keep: 'flag?', split: 'flag?' },
  sculpt_cleanup: { id: 'id', do: 'holes|smooth|loose|all' },
  /**
   * Named layers of strokes that can be turned down later. Bytes: for each name one offset (3 × f32) a point, or only for
   * the last one, which is new then.
   * `amounts` are 0 to 1. With no bytes the named layers keep their strokes and only the amounts change.
   */
  sculpt_layers: { id: 'id', names: 'texts', amounts: 'numbers' },
  /** Finer levels of the same surface: large forms on the light one, detail on the fine one. */
  sculpt_levels: { id: 'id', do: 'add|remove|apply|show', level: 'number?' },
  /** Strokes made on a lighter level. Bytes as in `verts`. */
  lv_light: { id: 'id', level: 'number' },
  /** Resin supports under everything, or taken away. `gap` from pillar to pillar; `lift` above the plate. */
  supports: { on: 'flag', gap: 'number?', tip: 'number?', lift: 'number?' },

  // Exact parts. Kinds and their numbers: cad_kinds.json beside the engine's exact parts.
  cad_new: { kind: 'text', values: 'record' },
  cad_rebuild: { id: 'id', values: 'record' },
  cad_hw_place: { hardware: 'text', size: 'text', at: 'vec?', hole: 'flag?' },

  // Motion, and looks.
  /** Without `joints` the engine finds them itself. */
  motion_rig: { id: 'id', joints: 'points?' },
  paint_finish: { ids: 'ids', finish: 'matte|silk|shiny|metal|wood|marble|glow|clear' },
  paint_layer: {
    id: 'id',
    do: 'add|remove|show|hide|up|down|amount',
    layer: 'text?',
    amount: 'number?',
    color: 'color?',
  },
  /** A picture laid on at `at`, `size` wide, its top towards `up`. Bytes: RGBA, `width` × `height`. */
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
  /** Pictures and layers become face colors that a printer can print; `colors` at most. */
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
/** One change to an open model, with its own fields. */
export type Edit<N extends OpName = OpName> = {
  [K in N]: { readonly op: K } & Needed<(typeof FIELDS)[K]> &
    Extra<(typeof FIELDS)[K]> &
    (K extends WithBytes ? { readonly blob: Uint8Array } : unknown);
}[N];

/** One part of the open model: a row of the answers' `parts`. */
export interface ScenePart {
  id: string;
  name: string;
  /** text, design, figure, worn, exact, hole: what made it, and so which settings it has. */
  kind: 'mesh' | 'text' | 'design' | 'figure' | 'worn' | 'exact' | 'hole' | 'support' | 'mini';
  faces: number;
  points: number;
  /** Its bounds in the world. */
  low: Vec;
  high: Vec;
  /** Face colors; a face's color number points here. */
  colors: readonly string[];
  finish?: string;
  mods?: readonly {
    id: string;
    kind: string;
    on: boolean;
    settings: Record<string, string | number | boolean>;
  }[];
  /** A Library design with its settings. */
  design?: { part: string; params: Record<string, string | number | boolean> };
  /** Shaped or painted since its settings made it: another setting would make it anew, without that. */
  byHand?: boolean;
  /** What the figure can do; `body` is the starter it comes from. */
  figure?: {
    body: string;
    pose: string;
    hands: string;
    skin: string;
    /** Its expression; an imported character has none. */
    face?: string;
    poses: readonly string[];
    /** Body shape and pose sliders: name, label, lowest, highest, now. */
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
  /** The figure it is worn or held by. */
  on?: string;
  /** What to ask for in a shop: a screw is bought, so it shows in the model and is neither printed nor cut. */
  buy?: string;
  /** What a slicer has to do for it. */
  needs?: readonly ('solid_infill' | 'vase_mode')[];
  /** Its pieces are printed in each other and move. A number: how large their gaps are in its mesh, 1 as designed. */
  moves?: boolean | number;
  /** It was cut off from another one, to be printed by itself. */
  piece?: boolean;
  /** The number of the print that it belongs to, in a model that takes several. */
  plate?: number;
  /** Parts that the project file keeps out of the model while this one stands in their place. */
  instead_of?: readonly string[];
  /** Of 3D text, which `cad_rebuild` changes like an exact part's numbers. */
  letters?: { text: string; font: string };
  exact?: { kind: string; values: Record<string, string | number | boolean> };
  /** Paint layers, lowest first. A picture is a node of its own below the part's in the viewer copy: `extras.layer`. */
  layers?: readonly { id: string; name: string; on: boolean; amount: number; color?: string }[];
  /** Layers of sculpting strokes. */
  strokes?: readonly { name: string; amount: number }[];
  /** Sculpting levels: how many there are and which one shows. */
  levels?: { count: number; now: number };
}

/** Whether a printer makes it: holes are cut out, and screws are bought. */
export const isPrinted = ({ kind, buy }: ScenePart) => kind !== 'hole' && !buy;

/** The same without resin supports: they follow the model by themselves. */
export const isModel = (part: ScenePart) => isPrinted(part) && part.kind !== 'support';

/** The selection after a `mesh` operation. */
export interface MeshSelection {
  id: string;
  points: readonly number[];
  faces: readonly number[];
}

/**
 * The editable surface of one part, as the engine writes it: 32 bytes of head (the text "PLMM", then as u32: 1,
 * points, corners, faces, triangles, twice 0), then places (3 × f32 a point, in the part's own space), the point of each
 * corner (i32), the corners of each face (u16), the color number of each face (u16), the triangles (3 × i32).
 * Little-endian.
 *
 * The engine alone decides how a face is split: one with four corners from its first to its third, larger ones as the
 * triangles say, face after face.
 */
export interface EditMesh {
  places: Float32Array;
  corners: Int32Array;
  sizes: Uint16Array;
  colors: Uint16Array;
  /** Of the faces with more than four corners. */
  triangles: Int32Array;
}

export function readMesh(bytes: Uint8Array): EditMesh {
  // A copy where the bytes don't start at a multiple of four, which typed arrays need.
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

/** The bytes of `verts` and `lv_light`. */
export function movedPoints(numbers: ArrayLike<number>, places: ArrayLike<number>): Uint8Array {
  const bytes = new Uint8Array(numbers.length * 16);
  new Int32Array(bytes.buffer, 0, numbers.length).set(numbers);
  new Float32Array(bytes.buffer, numbers.length * 4).set(places);
  return bytes;
}
