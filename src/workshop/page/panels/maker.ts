import { inside } from '../../../base/core/listed.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { PAPERS, usualPaper, type Paper } from '../../../base/core/paper.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf } from '../../../base/page/kit/form.js';
import type { CadCalls, Drawing, JointCheck } from '../../../cad/core/channels.js';
import exact from '../../../engine/blender/exact/cad_kinds.json';
import type { PartParam } from '../../../parts/core/catalogue.js';
import type { Surface } from '../../core/surface.js';
import { chosen, modelName, step } from '../actions.js';
import { madeFileRow } from '../frame/made_file.js';
import { askBeforeRebuild, resizedNote, setting } from '../library/params.js';
import { valueOf } from '../live.js';
import type { Panel } from '../panel.js';
import { redraw, say, workshop, showResult } from '../state.js';

/** Parts that are built from exact sizes, hardware to buy, and drawings of the model. */

const cad = calls<CadCalls>('cad');
const { kinds, hardware } = exact;
const kindOf = (id: string | undefined) => kinds.find((kind) => kind.id === id);

const state = { hardware: hardware[0].id, size: 'M3x10', hole: false, sheet: usualPaper(navigator.language) };
let drawing: (Drawing & { of?: string }) | null = null;
/** Results of "Does it move freely?". They hold as long as the part isn't changed. */
const checked = new WeakMap<Surface, JointCheck>();

/** The sizes of an exact part, among the settings of the selected part. */
export function exactSettings(): Drawn {
  const [part] = chosen();
  const kind = kindOf(part.record.exact?.kind);
  if (!kind) return null;
  const { values } = part.record.exact!;
  const params = kind.values as unknown as PartParam[];
  const result = checked.get(part.surface);
  return el(
    'div.wl-params',
    { key: `exact ${part.id}` },
    resizedNote(part),
    askBeforeRebuild(part) ||
      params.map((param) =>
        setting(
          part.id,
          param,
          valueOf(`${part.id} ${param.key}`, values[param.key] ?? param.default),
          (id, changed) => ({
            op: 'cad_rebuild',
            id,
            values: changed,
          }),
        ),
      ),
    kind.joint && press('Does it move freely?', check, 'small', { id: 'wsCheckJoint' }),
    kind.joint && result && verdict(result),
  );
}

function verdict({ text, free, safe, strain_pct: strain }: JointCheck): Drawn {
  const look = free && safe ? 'good' : free ? '' : 'bad';
  return el(
    'p.message',
    { class: look, role: 'status' },
    text,
    strain !== null && ` It bends by ${strain} %.`,
  );
}

async function check(): Promise<void> {
  const [part] = chosen();
  await workshop.applyPreview?.();
  const answer = await workshop.editing!.make('Moving the joint…', (...shown) =>
    attempt(cad.check(...shown, part.id)),
  );
  if (answer.ok) checked.set(part.surface, answer);
  showResult(answer);
}

async function draw(): Promise<void> {
  const editing = workshop.editing!;
  const title = modelName().slice(0, 60);
  await workshop.applyPreview?.();
  const answer = await editing.make('Making your drawing…', (...shown) =>
    attempt(cad.drawing(...shown, { sheet: state.sheet, title })),
  );
  if (!answer.ok) return void showResult(answer);
  drawing = { of: editing.sid, ...answer };
  say(`${answer.name} is in the model's folder.`);
}

function drawings(): Drawn {
  return el(
    'section.stack.tight',
    { key: 'drawing' },
    el('h3', 'Drawing sheet'),
    el('p.hint', 'A PDF with every part from all sides, its sizes, and a list of what to print and buy.'),
    segments(
      'Paper',
      (Object.keys(PAPERS) as Paper[]).map((id) => ({ id, label: PAPERS[id].name })),
      state.sheet,
      (sheet) => {
        state.sheet = sheet;
        redraw();
      },
    ),
    press('Make a drawing', draw, 'block', { id: 'wsDrawing', disabled: !workshop.editing?.parts.length }),
    drawing &&
      drawing.of === workshop.editing?.sid && [
        el('ul.files', madeFileRow(drawing, cad)),
        drawing.buy.length > 0 &&
          el('p.hint', `To buy: ${drawing.buy.map(({ name, qty }) => `${qty} × ${name}`).join(', ')}.`),
      ],
  );
}

function hardwareToBuy(): Drawn {
  const { sizes } = hardware.find(({ id }) => id === state.hardware)!;
  const select = (label: string, value: string, options: [string, string][], set: (value: string) => void) =>
    fieldOf(
      label,
      el(
        'select.input',
        {
          value,
          onchange: (event) => {
            set((event.target as HTMLSelectElement).value);
            redraw();
          },
        },
        options.map(([id, words]) => el('option', { key: id, value: id }, words)),
      ),
    );
  return el(
    'section.stack.tight',
    { key: 'hardware' },
    el('h3', 'Screws and hardware'),
    el('p.hint', 'To see how it all fits. They are listed to buy and never printed.'),
    el(
      'div.pair',
      select(
        'What',
        state.hardware,
        hardware.map(({ id, name }) => [id, name]),
        (id) => {
          state.hardware = id;
          state.size = hardware.find((item) => item.id === id)!.sizes[0];
        },
      ),
      select(
        'Size',
        state.size,
        sizes.map((size) => [size, size.replace('x', ' × ')]),
        (size) => (state.size = size),
      ),
    ),
    el(
      'div.row',
      press('Add it', () => place(false), 'small'),
      press('Add a hole for it', () => place(true), 'small', {
        title: 'Move the hole into a part, then cut it out under Shape tools',
      }),
    ),
  );
}

const place = (hole: boolean) =>
  step(hole ? 'Adding the hole…' : 'Adding it…', {
    op: 'cad_hw_place',
    hardware: state.hardware,
    size: state.size,
    hole,
  });

export const maker: Panel = {
  id: 'wsMakerBtn',
  label: 'Part maker',
  title: 'Exact parts, screws, drawings',
  icon: 'maker',
  group: 'in',
  side: () => [
    chosen().length === 1 &&
      kindOf(chosen()[0].record.exact?.kind) &&
      el('section.stack.tight', { key: 'now' }, el('h3', chosen()[0].record.name), exactSettings()),
    el(
      'section.stack.tight',
      { key: 'kinds' },
      el('h3', 'Add an exact part'),
      el(
        'div.kinds',
        kinds.map(({ id, name, blurb }) =>
          el(
            'button',
            {
              key: id,
              type: 'button',
              title: blurb,
              'data-kind': id,
              onclick: () => step(`Making the ${inside(name)}…`, { op: 'cad_new', kind: id, values: {} }),
            },
            name,
          ),
        ),
      ),
    ),
    hardwareToBuy(),
    drawings(),
  ],
};
