import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { nothing } from '../../base/page/kit/news.js';
import { hardToRead } from '../core/doubts.js';
import {
  payloadOf,
  previewOf,
  toggleColor,
  wordsWrong,
  type Draft,
  type DraftDesign,
} from '../core/draft.js';
import { PRESETS } from '../core/named_colors.js';
import type { PaletteColor } from '../core/offer.js';
import { LIM, SHAPES, type Shape } from '../core/tables.js';
import { unwritten } from '../core/words.js';
import { cancelDraft } from './half_made.js';
import { picker } from './picker.js';
import { piecePicture } from './preview.js';
import { settings } from './settings.js';
import { back, count, own, refresh, ST } from './state.js';
import { swatchOf } from './swatch.js';

const SHAPE_NAMES: Readonly<Record<Shape, string>> = {
  card: 'Plain card',
  bubble: 'Bubble keychain',
  tag: 'Tag',
  sign: 'Sign or plaque',
  topper: 'Cake topper',
  plate: 'Desk name plate',
  ornament: 'Ornament',
  mug: 'Mug or cup',
  coaster: 'Coaster',
  charm: 'Charm',
};

const typed = ({ target }: Event) => (target as HTMLInputElement).value;

export function builder(draft: Draft): Drawn {
  const { title, designs, from, err } = draft;
  return el(
    'div.builder',
    { key: `draft ${from ?? ''}` },
    el(
      'div.shelf.stack',
      el(
        'div.card-head',
        el(
          'div.grow',
          el('h2', from ? 'Edit as a new copy' : 'New offer'),
          el(
            'p.hint',
            'Pick designs, then choose what buyers may change. Everything else stays as you set it.',
          ),
        ),
        press('Cancel', cancelDraft),
      ),
      el(
        'label.card.offer-name',
        el('b', 'Offer name (buyers see it at the top of their page)'),
        el('input.input', {
          value: title,
          maxlength: LIM.title,
          placeholder: 'e.g. Personalized name gifts',
          ref: focusOnce,
          oninput: (event: Event) => {
            draft.title = typed(event);
            draft.err = '';
            own.redraw();
          },
        }),
      ),
      paletteCard(draft),
      el(
        'div.card-head',
        el('h3.grow', `Designs (${designs.length} of ${LIM.designs})`),
        press(
          '+ Add a design',
          () => {
            ST.picker = true;
            ST.pickQ = '';
            own.redraw();
          },
          '',
          { 'data-id': 'add-design', disabled: designs.length >= LIM.designs || ST.picker },
        ),
      ),
      ST.picker && picker(draft),
      designs.length === 0 &&
        !ST.picker &&
        nothing('No designs yet.', 'Add a name keychain, a sign, a mug or any Library design with text.'),
      designs.map((design) => designCard(draft, design)),
    ),
    el(
      'div.modal-foot',
      el(
        'p.message',
        { class: err ? 'bad' : 'hint', role: err ? 'alert' : undefined },
        err ||
          'Saving makes the buyer link. A saved offer never changes, so codes always mean the same thing.',
      ),
      press('Save and make the link', () => save(draft), 'primary big', { disabled: ST.busy }),
    ),
  );
}

/**
 * This must stay the same function. A new one would be called at each redraw, and take the focus back to this field.
 */
const focusOnce = (input: HTMLInputElement | null) => input?.focus();

function paletteCard(draft: Draft): Drawn {
  const { palette } = draft;
  const others = palette.filter(({ hex }) => !PRESETS.some((preset) => preset.hex === hex));
  const change = (color: PaletteColor, onlyAdd = false) => {
    toggleColor(draft, color, onlyAdd);
    own.redraw();
  };
  const swatch = (color: PaletteColor) =>
    swatchOf(
      color,
      palette.some(({ hex }) => hex === color.hex),
      () => change(color),
    );
  const addMine = (event: Event) => {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    const [hex, name] = [...form.querySelectorAll('input')];
    if (!name.value.trim()) return name.focus();
    change({ hex: hex.value.toLowerCase(), name: name.value.trim() }, true);
    name.value = '';
  };
  return el(
    'section.card.stack',
    el(
      'div.card-head',
      el(
        'div.grow',
        el('h3', `Colors you print in (${palette.length} of ${LIM.palette})`),
        el(
          'p.hint',
          'Buyers can only pick from these. Per design you choose which of them each part may use.',
        ),
      ),
      el(
        'form.own-color',
        { onsubmit: addMine },
        el('input.color-box', { type: 'color', defaultValue: '#ff7a59', 'aria-label': 'Your own color' }),
        el('input.input', {
          'aria-label': 'Color name',
          maxlength: LIM.colorName,
          placeholder: 'Its name, e.g. Coral',
        }),
        el('button.btn.small', { type: 'submit' }, 'Add my color'),
      ),
    ),
    el('div.swatches', [...PRESETS, ...others].map(swatch)),
  );
}

function designCard(draft: Draft, design: DraftDesign): Drawn {
  const { n, src, name, shape } = design;
  const open = draft.open === n;
  const piece = previewOf(draft, design);
  return el(
    'article.card.design-card',
    { key: n, class: open ? 'open' : '', 'aria-label': name || src.name },
    el(
      'div.design-side',
      piecePicture(piece, `${name}: what buyers see first`),
      hardToRead(piece) && el('p.message.warn', 'These letters hardly show on this color.'),
      el(
        'div.design-names',
        fieldOf(
          'Name buyers see',
          el('input', {
            value: name,
            maxlength: LIM.name,
            oninput: (event: Event) => {
              design.name = typed(event);
              own.redraw();
            },
          }),
        ),
        fieldOf(
          'Preview shape',
          el(
            'select',
            {
              value: shape,
              onchange: (event: Event) => {
                design.shape = typed(event) as Shape;
                own.redraw();
              },
            },
            SHAPES.map((one) => el('option', { value: one }, SHAPE_NAMES[one])),
          ),
        ),
      ),
      el('p.hint', src.kind === 'maker' ? 'From: 3D Studio · Names & signs' : `From: Library · ${src.group}`),
      el(
        'div.row',
        press(
          open ? 'Close settings' : 'What buyers can change',
          () => {
            draft.open = open ? null : n;
            own.redraw();
          },
          'small',
          { 'aria-expanded': String(open) },
        ),
        press(
          'Remove',
          () => {
            draft.designs = draft.designs.filter((other) => other !== design);
            draft.open = null;
            own.redraw();
          },
          'quiet small remove',
          { 'aria-label': `Remove ${name}` },
        ),
      ),
    ),
    open
      ? settings(draft, design)
      : el('p.hint.design-summary', [summaryOf(design), unwritten(src, design)].filter(Boolean).join('. ')),
  );
}

function summaryOf({ texts, font, colors, selects, size, checks }: DraftDesign): string {
  const choices = [
    ...texts.map(({ label, max }) => `${label} (up to ${max})`),
    font && font.ids.length > 1 && count(font.ids.length, 'font'),
    ...colors.map(({ label, opts }) => `${label}: ${count(opts.length, 'color')}`),
    ...selects.map(({ label, values }) => `${label}: ${count(values.length, 'choice')}`),
    size && count(size.values.length, 'size'),
    ...checks.map(({ label }) => label),
  ].filter(Boolean);
  return choices.length > 0
    ? `Buyers choose: ${choices.join(' · ')}`
    : "Buyers can't change anything yet. Open its settings.";
}

async function save(draft: Draft): Promise<void> {
  draft.err = !draft.title.trim()
    ? 'Give the offer a name first (buyers see it at the top of the page).'
    : draft.designs.length === 0
      ? 'Add at least one design.'
      : wordsWrong(draft);
  if (draft.err) return own.redraw();
  ST.busy = true;
  const answer = await attempt(back.save(payloadOf(draft)));
  if (answer.ok) {
    ST.draft = null;
    ST.picker = false;
    await refresh();
    ST.sel = answer.offer.id;
  } else draft.err = answer.error || "The offer couldn't be saved.";
  ST.busy = false;
  own.redraw();
}
