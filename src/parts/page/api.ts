import type { PartsCatalogue } from '../core/catalogue.js';

export { libraryFile } from './print_file.js';

declare global {
  /** Defined once `loadCatalogue()` has resolved. */
  var PLM_PARTS: PartsCatalogue | undefined;
}

let loading: Promise<PartsCatalogue> | null = null;

/**
 * Loads the Library's catalogue when it is first needed, because it is large. After a failure, the next call tries
 * again.
 */
export function loadCatalogue(): Promise<PartsCatalogue> {
  loading ??= new Promise<PartsCatalogue>((done, fail) => {
    if (globalThis.PLM_PARTS) return done(globalThis.PLM_PARTS);
    const script = document.createElement('script');
    script.src = 'parts_catalogue.js';
    script.onload = () =>
      globalThis.PLM_PARTS ? done(globalThis.PLM_PARTS) : fail(new Error('The catalogue is empty.'));
    script.onerror = () => fail(new Error('The catalogue is missing.'));
    document.head.append(script);
  }).catch((error: unknown) => {
    loading = null;
    throw error;
  });
  return loading;
}
