import './workshop.css';
import { h } from '../../base/page/dom.js';
import { addFeature } from '../../office/page/api.js';
import { PLACES } from '../core/places.js';
import { openFiles, openModel } from './slicer.js';
import { begin, builds, progress, stopping } from './frame/builds.js';
import { hasUnsavedWork, redraw, workshop } from './state.js';
import { offerUnsaved } from './unsaved.js';

/** Created at startup, because other features check it to see whether the Workshop is open. */
const root = h(`section#${PLACES.window}.ws`, { hidden: true, 'aria-label': '3D Workshop' });
document.body.append(root);

/** The 3D view and the editor are large, so they are only loaded when they are needed. */
const loadWindow = () => import('./window.js');

async function splitToFit(uid: string): Promise<void> {
  await loadWindow();
  // The owner may have kept another model open because of its unsaved changes.
  if (workshop.item?.uid === uid) await (await import('./print/fitting.js')).splitForSlicer();
}
globalThis.PLM_SLICER = { open: openFiles, openModel, splitToFit };

declare global {
  var PLM_SLICER: {
    open: typeof openFiles;
    openModel: typeof openModel;
    /** Cuts this model into pieces that fit the printer. The model has to be in view. */
    splitToFit: typeof splitToFit;
  };
}

addFeature({
  buttons: [
    {
      id: PLACES.openWindow,
      label: '3D Workshop',
      title: 'Your 3D models, and the live build when an agent is making one',
      open: async () => (await loadWindow()).open(),
    },
    {
      id: PLACES.openLibrary,
      label: 'Library',
      title: 'Parts library: free starter shapes and parts to add to a model (no model needed)',
      open: async () => (await loadWindow()).openLibrary(),
    },
  ],
  create: (office) => {
    workshop.office = office;
    // A finished build can be opened once it is in the Inbox.
    office.whenChanged('inbox', redraw);
    return {
      workshop: {
        unsaved: hasUnsavedWork,
        offerUnsaved: () => offerUnsaved(async (model) => (await loadWindow()).restoreUnsaved(model)),
        begin(job) {
          const build = begin(job);
          if (job.show) void loadWindow().then(({ watchNew }) => watchNew(build));
        },
        event: progress,
        open(jobId) {
          const build = builds.get(jobId);
          if (build) void loadWindow().then(({ watch }) => watch(build));
        },
        stopping,
        view: async (item) => (await loadWindow()).view(item),
        openOwn: async (options) => {
          const { open, openOwn } = await loadWindow();
          // The Workshop shows how far the import is.
          open();
          return openOwn(options);
        },
      },
    };
  },
});
