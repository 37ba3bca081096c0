import { sysText } from '../../../base/core/system_words.js';
import { h } from '../../../base/page/dom.js';
import { Gizmo } from './gizmo.js';
import { Stage } from './stage.js';

const canvas = h('canvas#wsCanvas', {
  tabindex: 0,
  'aria-label': sysText`The model in 3D. Arrow keys move what is chosen, or the pointer; the space bar presses it. Alt and arrows turn the view.`,
});
/** The canvas and what is drawn over it. */
export const place = h('div.view3d', canvas);

let made: { stage: Stage; gizmo: Gizmo } | null = null;
let broken = false;

/** Made when it is first needed; null where the computer can't show 3D at all. */
function make() {
  if (made || broken) return made;
  try {
    const stage = new Stage(canvas);
    const gizmo = new Gizmo(stage);
    place.append(gizmo.svg, gizmo.number);
    made = { stage, gizmo };
  } catch (error) {
    reportError(error);
    broken = true;
  }
  return made;
}

export const canShow = () => make() !== null;
export function stage(): Stage {
  return make()!.stage;
}
export function gizmo(): Gizmo {
  return make()!.gizmo;
}
