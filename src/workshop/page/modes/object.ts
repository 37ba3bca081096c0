import { sysText } from '../../../base/core/system_words.js';
import { Matrix4, Plane, Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { boxOf, change, chosen, chosenIds, duplicate, nudge, remove, idsWithWorn } from '../actions.js';
import { toolButton } from '../frame/tool_button.js';
import { keyOf } from '../key_of.js';
import { redraw, redrawNow, workshop } from '../state.js';
import { partsList } from '../side/parts_list.js';
import { asMoved, settings } from '../side/settings.js';
import type { GizmoTarget } from '../view/gizmo.js';
import type { Drag, Point } from '../view/pointer_input.js';
import { stage } from '../view/view.js';
import { showFinestLevel } from './levels.js';
import type { Mode } from './mode.js';

const TOOLS = [
  { id: 'select', label: 'Select', key: 'q' },
  { id: 'move', label: 'Move', key: 'g' },
  { id: 'rotate', label: 'Rotate', key: 'r' },
  { id: 'scale', label: 'Scale', key: 's' },
] as const;
type Tool = (typeof TOOLS)[number]['id'];
let tool: Tool = 'select';

function pickTool(next: Tool): void {
  tool = next;
  redraw();
}

export const objectMode: Mode = {
  id: 'object',
  label: 'Object',
  title: 'Move, resize and combine parts',
  hint: sysText`Click a part to select it, Shift+click for more · G move · R rotate · S scale · Shift+D duplicate · X delete · Ctrl+Z undo`,

  async enter() {
    const parts = chosen();
    if (parts.length === 1 && !(await showFinestLevel(parts[0]))) return false;
    workshop.editing?.showPictures();
    return true;
  },

  tools: (): Drawn => [
    TOOLS.map(({ id, label, key }) =>
      toolButton({
        id,
        icon: id,
        label,
        key: key.toUpperCase(),
        on: tool === id,
        onclick: () => pickTool(id),
      }),
    ),
    el('hr'),
    el(
      'label.switch',
      { title: 'Snap to 1 mm steps and 15° turns' },
      el('input#wsSnap', {
        type: 'checkbox',
        role: 'switch',
        checked: workshop.snap,
        onchange: () => {
          workshop.snap = !workshop.snap;
          redraw();
        },
      }),
      el('span', 'Snap'),
    ),
  ],

  side: () => [partsList(), settings()],

  grip(): GizmoTarget | null {
    const box = boxOf(chosen());
    if (!box || tool === 'select') return null;
    const ids = idsWithWorn(chosenIds());
    return {
      handles: tool,
      box: asMoved(box),
      snap: workshop.snap,
      preview(by) {
        workshop.dragged = by;
        stage().preview(ids, by);
        redraw();
      },
      done(by) {
        workshop.dragged = null;
        change(chosenIds(), by);
      },
      cancel() {
        workshop.dragged = null;
        stage().restore();
        redraw();
      },
    };
  },

  hover(point) {
    const hit = point && stage().hit(point.x, point.y, undefined, true);
    stage().hover(hit && !chosenIds().includes(hit.id) ? hit.id : null);
    stage().canvas.style.cursor = hit ? (tool === 'move' ? 'move' : 'pointer') : '';
  },

  click({ x, y, shift }) {
    const hit = stage().hit(x, y, undefined, true);
    const now = chosenIds();
    if (!hit) return shift ? undefined : workshop.editing!.choose([]);
    const rest = now.filter((id) => id !== hit.id);
    workshop.editing!.choose(!shift ? [hit.id] : rest.length < now.length ? rest : [...now, hit.id]);
    stage().hover(null);
    // Updates the side panel first, because the view takes longer to draw.
    redrawNow();
  },

  double({ x, y }) {
    const hit = stage().hit(x, y, undefined, true);
    if (hit) stage().fit([hit.id]);
  },

  boxed({ x, y, width, height }) {
    const inside = workshop.editing!.parts.filter(({ record: { low, high } }) =>
      [0, 1, 2, 3, 4, 5, 6, 7].every((corner) => {
        const at = [0, 1, 2].map((i) => (corner & (1 << i) ? high : low)[i]) as [number, number, number];
        const pixel = stage().pixel(at);
        return pixel.ahead && pixel.x >= x && pixel.x <= x + width && pixel.y >= y && pixel.y <= y + height;
      }),
    );
    workshop.editing!.choose([...chosenIds(), ...inside.map(({ id }) => id)]);
  },

  press: (point) => (tool === 'move' && !point.shift && !workshop.editing!.busy ? dragPart(point) : null),

  key(event) {
    const letter = keyOf(event);
    const mm = event.shiftKey ? 10 : 1;
    const ways: Record<string, [number, number, number]> = {
      arrowleft: [-mm, 0, 0],
      arrowright: [mm, 0, 0],
      arrowup: [0, mm, 0],
      arrowdown: [0, -mm, 0],
      pageup: [0, 0, mm],
      pagedown: [0, 0, -mm],
    };
    if (letter === 'd' && event.shiftKey) void duplicate();
    else if (letter === 'x' || letter === 'delete' || letter === 'backspace') remove();
    else if (letter === 'a')
      workshop.editing!.choose(event.altKey ? [] : workshop.editing!.parts.map(({ id }) => id));
    else if (ways[letter] && chosenIds().length) nudge(ways[letter]);
    else {
      const picked = TOOLS.find(({ key }) => key === letter);
      if (!picked || event.shiftKey) return false;
      pickTool(picked.id);
    }
    return true;
  },
};

/** With the Move tool, a part can be dragged over the plate without using the arrows. */
function dragPart(point: Point): Drag | null {
  const { x, y } = point;
  const hit = stage().hit(x, y, undefined, true);
  if (!hit) return null;
  const before = chosenIds();
  const ids = before.includes(hit.id) ? before : [hit.id];
  const level = new Plane().setFromNormalAndCoplanarPoint(new Vector3(0, 0, 1), hit.at);
  let by: Matrix4 | null = null;
  let moved = false;
  return {
    move(to) {
      moved ||= Math.hypot(to.x - x, to.y - y) > 4;
      if (!moved) return;
      if (ids !== before && !by) workshop.editing!.choose(ids);
      const now = stage().ray(to.x, to.y).ray.intersectPlane(level, new Vector3());
      if (!now) return;
      const way = now.sub(hit.at);
      if (workshop.snap) way.round();
      by = new Matrix4().makeTranslation(way.x, way.y, 0);
      workshop.dragged = by;
      stage().preview(idsWithWorn(ids), by);
      redraw();
    },
    end() {
      workshop.dragged = null;
      if (by && !by.equals(new Matrix4())) change(ids, by);
      else if (!moved) objectMode.click!(point);
    },
    cancel() {
      workshop.dragged = null;
      stage().restore();
      redraw();
    },
  };
}
