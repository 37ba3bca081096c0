import { sysText } from '../../../base/core/system_words.js';
import { h } from '../../../base/page/dom.js';
import { Gizmo } from './gizmo.js';
import { Stage } from './stage.js';

const canvas = h('canvas#wsCanvas', {
  tabindex: 0,
  'aria-label': sysText`The model in 3D. Arrow keys move what is chosen, or the pointer; the space bar presses it. Alt and arrows turn the view.`,
});
/** The canvas and what is drawn over it. */
export const viewElement = h('div.view3d', canvas);

let created: { stage: Stage; gizmo: Gizmo } | null = null;
let broken = false;

/** Creates the view when it is first needed. Returns null if the computer can't show 3D. */
function create() {
  if (created || broken) return created;
  try {
    const stage = new Stage(canvas);
    const gizmo = new Gizmo(stage);
    viewElement.append(gizmo.svg, gizmo.number);
    created = { stage, gizmo };
  } catch (error) {
    reportError(error);
    broken = true;
  }
  return created;
}

export const canShow = () => create() !== null;
export function stage(): Stage {
  return create()!.stage;
}
export function gizmo(): Gizmo {
  return create()!.gizmo;
}
