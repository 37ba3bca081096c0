import { el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { filmSection } from '../motion/filming.js';
import { gameSection } from '../motion/games.js';
import { isMaking, makeFilm, progress, results } from '../motion/jobs.js';
import { isStill } from '../motion/picked.js';
import { canPreview, endPreview, isPlaying, play } from '../motion/preview.js';
import type { Panel } from '../panel.js';
import { workshop } from '../state.js';

export const motion: Panel = {
  id: 'wsMotionBtn',
  label: 'Motion',
  title: 'Videos, photos and game files',
  icon: 'motion',
  group: 'out',
  closed: endPreview,
  side: () => [
    filmSection(),
    el(
      'section.make',
      { key: 'make' },
      isMaking()
        ? progress()
        : [
            canPreview() &&
              press(isPlaying() ? 'Stop the preview' : 'Preview in the view', play, 'block', {
                id: 'wsPlay',
                key: 'play',
              }),
            press(isStill() ? 'Take the photo' : 'Make the video', makeFilm, 'block primary', {
              id: 'wsFilm',
              disabled: !workshop.editing?.parts.length,
            }),
          ],
    ),
    results(),
    gameSection(),
  ],
};
