export { onPlates } from './plates.js';
export { runMaker } from './run_maker.js';

/** Opens a maker of the 3D Studio with a file of the Models folder, and with values for some of its fields. */
export interface MakerRequest {
  recipe: string;
  /** The file's path. */
  input: string;
  params: Record<string, string | number | boolean>;
}

declare global {
  /** Missing if the page doesn't include the 3D Studio. */
  var PLM_STUDIO_OPEN: ((request: MakerRequest) => unknown) | undefined;
}
