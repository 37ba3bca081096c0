import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { PLACES } from '../../core/places.js';
import { hasLibrary, LIBRARY, openPanel, redraw, workshop } from '../state.js';
import type { Build } from './build.js';
import { running } from './builds.js';

export interface TopWays {
  hide: () => void;
  models: () => unknown;
  watch: (build: Build) => void;
}

/** The top bar: whose model is in view, the running builds, and the other screens. */
export function top(ways: TopWays): Drawn {
  const { screen, item, build, editing } = workshop;
  const maker = screen === 'build' ? build : screen === 'models' ? null : item;
  const jobs = running();
  const building = jobs.length > 0 && screen === 'build' && !build?.end;
  const libraryOpen = workshop.panel?.id === LIBRARY;
  return el(
    'header.ws-top.on-night',
    { key: 'top' },
    el('img.portrait', { src: maker?.pic ?? 'assets/icon.png', alt: '' }),
    el('h2', '3D Workshop'),
    el('span.hint.clip', maker?.name ?? ''),
    building && el('span.building', 'Building'),
    el(
      'div#wsJobs.row',
      jobs
        .filter((job) => jobs.length > 1 || screen !== 'build' || job !== build)
        .map((job) =>
          el(
            'button',
            {
              key: job.jobId,
              type: 'button',
              title: `Watch ${job.name} build this`,
              'aria-pressed': String(job === build && screen === 'build'),
              onclick: () => ways.watch(job),
            },
            el('img.portrait.small', { src: job.pic, alt: '' }),
            el('b.clip', job.task),
            el('span', job.steps.length > 0 && `step ${job.steps.length}`),
          ),
        ),
    ),
    el(
      'nav.push.row',
      { 'aria-label': 'Workshop' },
      hasLibrary() &&
        !editing &&
        press('Library', () => openPanel(LIBRARY), 'quiet', {
          id: PLACES.libraryOnTop,
          'aria-current': String(libraryOpen),
        }),
      press('My models', ways.models, 'quiet', {
        id: 'wsMyModels',
        title: 'All your 3D models',
        'aria-current': String(screen === 'models' && !libraryOpen),
      }),
      press('Ask print help', () => redraw(), 'quiet', {
        id: 'wsPrintHelp',
        title: 'Ask print help: step-by-step fixes for a printing problem',
      }),
      // While a model is being edited, Escape must not hide the Workshop.
      press('Hide', ways.hide, '', { id: 'wsHide', 'data-escape': editing ? undefined : '' }),
    ),
  );
}
