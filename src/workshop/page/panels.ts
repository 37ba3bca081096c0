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

/** Drawn over the 3D view. */
export const IN_VIEW: readonly (() => Drawn)[] = [helper];
/** Extra buttons in the footer. */
export const IN_FOOT: readonly (() => Drawn)[] = [finishedButtons];
/** Extra settings of the selected part, shown above its size. */
export const IN_SETTINGS: readonly (() => Drawn)[] = [
  designSettings,
  textSettings,
  exactSettings,
  figureSettings,
];
