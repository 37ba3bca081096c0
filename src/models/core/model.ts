/** What an empty model is called until it has a name of its own. */
export const NEW_MODEL = 'New model';

/** An empty file of this name marks a new model's folder until it is saved. */
export const DRAFT_MARK = '.plm-draft';

export const isSaved = (names: readonly string[]): boolean =>
  names.some((name) => /^model_v\d+\.blend$/i.test(name));

/** Whether a folder's model was never saved. A power cut or an antivirus may have left the mark on one that was. */
export const isDraft = (names: readonly string[]): boolean => names.includes(DRAFT_MARK) && !isSaved(names);

/** The file of a model's folder that says what its owner calls it. */
export const NAME_FILE = 'name.txt';

/** The file of a folder of plates that names the 3D files on them, a line each. */
export const PIECES_FILE = 'pieces.txt';

/** Width, depth and height in millimetres. */
export type Size = [x: number, y: number, z: number];

/** The path of a model's own folder, named by date, time and words. */
export type ModelFolder = string;

/** The files of one model: absolute paths inside the Models folder. */
export interface ModelFiles {
  dir: ModelFolder;
  blend: string;
  glb: string;
  stl: string | null;
  preview: string | null;
  /** Builds only: the studio photo. */
  photo?: string | null;
  /** Editor saves only: the model with its colors, and the mini alone. */
  obj?: string | null;
  mini?: string;
  /** The Studio's models of several colors: all of them in one file. */
  threemf?: string | null;
  /** A model that takes several prints: each one's files, in their order. The others hold all of them side by side. */
  plates?: Plate[];
  /** What may cost a print, in its maker's words, as letters that are too small to be read. */
  doubt?: string;
}

/**
 * The name of a model's own folder, by any of its files: the same for all its versions, and on every computer. Finder takes
 * accents apart, a saved path joins them.
 */
export const folderOf = (file: string): string | undefined => file.split(/[\\/]/).at(-2)?.normalize('NFC');

/** What one print takes. */
export type Plate = Pick<ModelFiles, 'stl' | 'threemf'>;

/** The file that holds the model's colors; null for a model of one color. */
export const coloredFile = ({ threemf, obj }: Pick<ModelFiles, 'threemf' | 'obj'>): string | null =>
  threemf ?? obj ?? null;

/** All that a slicer can be handed of a model. The back end takes the one that suits the slicer. */
export const slicerFiles = (files: Pick<ModelFiles, 'threemf' | 'obj' | 'stl'>): string[] =>
  [coloredFile(files), files.stl].filter((file) => file !== null);

/** What every call that finishes a model answers, beside its own fields. */
export interface ModelResult extends Measures {
  files: ModelFiles;
  /** A PNG in base64. */
  preview: string | null;
}

export interface Measures {
  size: Size | null;
  /** 0: not counted. */
  faces: number;
  openEdges: number;
  /** Names of parts that would begin in the air when printed. */
  inTheAir?: string[];
}

/** What the office keeps of a finished model beside its files. */
export const measuresOf = ({ faces, size, openEdges, inTheAir }: Partial<Measures>): Partial<Measures> => ({
  faces,
  size,
  openEdges,
  ...(inTheAir?.length && { inTheAir }),
});
