import './workshop.css';
import { h } from '../../base/page/dom.js';
import { addFeature } from '../../office/page/api.js';
import { PLACES } from '../core/places.js';
import { openFiles, openModel } from './slicer.js';
import { begin, builds, progress, stopping } from './frame/builds.js';
import { losing, redraw, workshop } from './state.js';
import { offerUnsaved } from './unsaved.js';

/** There from the start: others tell by it whether the Workshop is open. */
const root = h(`section#${PLACES.window}.ws`, { hidden: true, 'aria-label': '3D Workshop' });
document.body.append(root);

/** The view and the editor are heavy, and most mornings nobody needs them. */
const whole = () => import('./window.js');

async function splitToFit(uid: string): Promise<void> {
  await whole();
  // Unsaved work may have kept another one open.
  if (workshop.item?.uid === uid) await (await import('./print/fitting.js')).splitForSlicer();
}
globalThis.PLM_SLICER = { open: openFiles, openModel, splitToFit };

declare global {
  var PLM_SLICER: {
    open: typeof openFiles;
    openModel: typeof openModel;
    /** Once that model is shown. */
    splitToFit: typeof splitToFit;
  };
}

addFeature({
  buttons: [
    {
      id: PLACES.openWindow,
      label: '3D Workshop',
      title: 'Your 3D models, and the live build when an agent is making one',
      open: async () => (await whole()).open(),
    },
    {
      id: PLACES.openLibrary,
      label: 'Library',
      title: 'Parts library: free starter shapes and parts to add to a model (no model needed)',
      open: async () => (await whole()).openLibrary(),
    },
  ],
  create: (office) => {
    workshop.office = office;
    // A finished build can be opened as soon as it's in the Inbox.
    office.whenChanged('inbox', redraw);
    return {
      workshop: {
        unsaved: losing,
        offerUnsaved: () => offerUnsaved(async (model) => (await whole()).goOn(model)),
        begin(job) {
          const build = begin(job);
          if (job.show) void whole().then(({ watchNew }) => watchNew(build));
        },
        event: progress,
        open(jobId) {
          const build = builds.get(jobId);
          if (build) void whole().then(({ watch }) => watch(build));
        },
        stopping,
        view: async (item) => (await whole()).view(item),
        openOwn: async (options) => {
          const { open, openOwn } = await whole();
          // How far the file is stands there.
          open();
          return openOwn(options);
        },
      },
    };
  },
});
