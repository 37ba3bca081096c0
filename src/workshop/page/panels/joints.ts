import { el } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { fieldOf } from '../../../base/page/kit/form.js';
import { isModel, type Edit } from '../../../editor/core/contract.js';
import { MAGNETS } from '../../../helper/core/plan_rules.js';
import { step } from '../actions.js';
import type { Panel } from '../panel.js';
import { redraw, workshop } from '../state.js';
import { numberField } from '../side/number.js';
import type { Hit } from '../view/stage.js';
import { Ring } from '../view/ring.js';
import { stage } from '../view/view.js';

const KINDS = [
  { id: 'magnet', label: 'Magnet', about: 'A pocket that a disc magnet presses into.' },
  { id: 'peg', label: 'Peg', about: 'A pin that grows out of the surface.' },
  { id: 'hole', label: 'Hole', about: 'A round hole. For a peg make it 0.4 mm wider than the peg.' },
] as const;

const state = {
  kind: 'magnet' as (typeof KINDS)[number]['id'],
  magnet: MAGNETS[0] as (typeof MAGNETS)[number],
};
const size = { peg: { dia: 5, depth: 6 }, hole: { dia: 5.4, depth: 6.4 } };

let ring: Ring | null = null;

function hitUnder(x: number, y: number, hovering = false): Hit | null {
  const hit = stage().hit(x, y, undefined, hovering);
  const record = workshop.editing?.parts.find(({ id }) => id === hit?.id)?.record;
  return record && !isModel(record) ? null : hit;
}

const width = () => (state.kind === 'magnet' ? Number.parseInt(state.magnet, 10) : size[state.kind].dia);

export const joints: Panel = {
  id: 'wsJointBtn',
  label: 'Magnets & pegs',
  title: 'Put magnet pockets, pegs and holes where you click',
  icon: 'magnet',
  group: 'change',
  opened: () => {
    ring ??= new Ring(stage());
    ring.hide();
  },
  closed: () => {
    ring?.hide();
    stage().canvas.style.cursor = '';
  },
  side: () => {
    const { kind } = state;
    return el(
      'section.stack.tight',
      segments('What to put in', KINDS, kind, (id) => {
        state.kind = id;
        redraw();
      }),
      el('p.hint', KINDS.find(({ id }) => id === kind)!.about),
      kind === 'magnet'
        ? fieldOf(
            'Magnet size',
            el(
              'select.input',
              {
                value: state.magnet,
                onchange: (event) => {
                  state.magnet = (event.target as HTMLSelectElement).value as typeof state.magnet;
                  redraw();
                },
              },
              MAGNETS.map((size) => el('option', { value: size }, `${size.replace('x', ' × ')} mm`)),
            ),
          )
        : el(
            'div.measures',
            (['dia', 'depth'] as const).map((name) =>
              numberField({
                id: `${kind} ${name}`,
                label: name === 'dia' ? 'Width' : kind === 'peg' ? 'Length' : 'Depth',
                value: size[kind][name],
                min: 1,
                max: 100,
                step: 0.5,
                onchange: (mm) => {
                  size[kind][name] = mm;
                  redraw();
                },
              }),
            ),
          ),
      el('b', 'Click the model where it goes.'),
      el('p.hint', 'Each click makes one. Undo takes the last one back.'),
    );
  },
  pointer: {
    hover(point) {
      const hit = point && hitUnder(point.x, point.y, true);
      stage().canvas.style.cursor = hit ? 'crosshair' : '';
      if (hit) ring?.show(hit.at, hit.normal, width() / 2, 'rgb(47 107 208 / 55%)');
      else ring?.hide();
    },
    click({ x, y }) {
      const hit = hitUnder(x, y);
      if (!hit) return;
      ring?.hide();
      const { kind } = state;
      const op: Edit = {
        op: 'joint',
        id: hit.id,
        kind,
        at: hit.at.toArray(),
        normal: hit.normal.toArray(),
        ...(kind === 'magnet' ? { magnet: state.magnet } : size[kind]),
      };
      void step(`Making the ${kind}…`, op);
    },
  },
};
