/** The name of an empty model until the owner names it. */
export const NEW_MODEL = 'New model';

/** An empty file of this name marks a new model's folder until it is saved. */
export const DRAFT_MARK = '.plm-draft';

export const isSaved = (names: readonly string[]): boolean =>
  names.some((name) => /^model_v\d+\.blend$/i.test(name));

/**
 * Whether a model was never saved. A saved model may still have the draft mark, if a power cut or an antivirus kept
 * it from being deleted.
 */
export const isDraft = (names: readonly string[]): boolean => names.includes(DRAFT_MARK) && !isSaved(names);

/** The file in a model's folder that has the name which the owner gave the model. */
export const NAME_FILE = 'name.txt';

/** The file that lists which 3D files are on the plates in its folder, one per line. */
export const PIECES_FILE = 'pieces.txt';

/** Width, depth and height in millimeters. */
export type Size = [x: number, y: number, z: number];

/** The path of a model's folder. Its name has date, time and title: "2026-05-01 0930 red-mug". */
export type ModelFolder = string;

/** The files of one version of a model, as absolute paths in the Models folder. */
export interface ModelFiles {
  dir: ModelFolder;
  blend: string;
  glb: string;
  stl: string | null;
  preview: string | null;
  /** A studio photo. Only models that an agent has built have one. */
  photo?: string | null;
  /** An OBJ with the model's colors, if it has several. */
  obj?: string | null;
  /** An STL of the model's mini: its figure with everything it wears, as one small printable piece. */
  mini?: string;
  /** A 3MF with the model's colors, if the 3D Studio has made the model. */
  threemf?: string | null;
  /** The files of each plate, in order, if the model takes several. The files above have all plates side by side. */
  plates?: Plate[];
  /** Why the print may fail, as the 3D Studio words it: for example, some letters may be too small. */
  doubt?: string;
}

/**
 * Returns the name of a model's folder, by any file in it. It is the same for all versions and on every computer. It
 * is normalized, because macOS may store a letter and its accent as two characters.
 */
export const folderOf = (file: string): string | undefined => file.split(/[\\/]/).at(-2)?.normalize('NFC');

/** The files for one print. */
export type Plate = Pick<ModelFiles, 'stl' | 'threemf'>;

/** Returns the file with the model's colors, or null for a model of one color. */
export const coloredFile = ({ threemf, obj }: Pick<ModelFiles, 'threemf' | 'obj'>): string | null =>
  threemf ?? obj ?? null;

/** Returns the files that a slicer could open. The back end picks the one that suits the slicer. */
export const slicerFiles = (files: Pick<ModelFiles, 'threemf' | 'obj' | 'stl'>): string[] =>
  [coloredFile(files), files.stl].filter((file) => file !== null);

/** What every call that finishes a model returns, besides its own fields. */
export interface ModelResult extends Measures {
  files: ModelFiles;
  /** A PNG in base64. */
  preview: string | null;
}

export interface Measures {
  size: Size | null;
  /** 0 if the faces weren't counted. */
  faces: number;
  openEdges: number;
  /** Names of parts that start in the air: they touch neither the plate nor a part below them. */
  inTheAir?: string[];
}

/** Returns what the office stores about a finished model, besides its files. */
export const measuresOf = ({ faces, size, openEdges, inTheAir }: Partial<Measures>): Partial<Measures> => ({
  faces,
  size,
  openEdges,
  ...(inTheAir?.length && { inTheAir }),
});
