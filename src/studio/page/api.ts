export { onPlates } from './plates.js';
export { runMaker } from './run_maker.js';

/** A maker of the 3D Studio, opened on a file of the Models folder with some of its fields filled in. */
export interface MakerRequest {
  recipe: string;
  /** The file's path. */
  input: string;
  params: Record<string, string | number | boolean>;
}

declare global {
  /** Missing while the 3D Studio isn't part of the page. */
  var PLM_STUDIO_OPEN: ((request: MakerRequest) => unknown) | undefined;
}
