import type { Drawn } from '../../base/page/draw.js';
import { add } from './panels/add.js';
import { designSettings, textSettings } from './library/params.js';
import { joints } from './panels/joints.js';
import { figure, figureSettings } from './panels/figure.js';
import { library } from './panels/library.js';
import { exactSettings, maker } from './panels/maker.js';
import { motion } from './panels/motion.js';
import { print, finishedButtons } from './panels/print.js';
import { shapeTools } from './panels/shape_tools.js';
import { slice } from './panels/slice.js';
import { helper } from './helper/helper.js';
import type { Panel } from './panel.js';

/** In the order of the rail. */
export const PANELS: readonly Panel[] = [
  add,
  library,
  maker,
  slice,
  joints,
  shapeTools,
  figure,
  motion,
  print,
];

/** Small things that the window has room for: the robot helper's corner of the view. */
export const IN_VIEW: readonly (() => Drawn)[] = [helper];
/** More buttons in the foot: for the model being edited, or the one in view. */
export const IN_FOOT: readonly (() => Drawn)[] = [finishedButtons];
/** Settings of the chosen part that come before its size: a design's own settings, a figure's. */
export const IN_SETTINGS: readonly (() => Drawn)[] = [
  designSettings,
  textSettings,
  exactSettings,
  figureSettings,
];
