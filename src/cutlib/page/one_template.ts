import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { fileRow, oneOpen, press } from '../../base/page/kit/drawn.js';
import type { CutPreview, CutTemplate, Values } from '../core/catalog.js';
import type { CutLibrary, MadeFiles } from '../core/channels.js';
import { to3d } from '../core/to_3d.js';
import { cut } from './calls.js';
import { fieldFor } from './fields.js';
import { pictureOf, type Picture } from './pictures.js';
import { isSize, sizeField } from './size_field.js';
import '../../studio/page/api.js';

/** How long after the last key the picture is drawn again. */
const PAUSE_MS = 260;

interface Around {
  changed(): void;
  back(): void;
  close(): void;
  body: Element;
}

/** What was made, or why it wasn't, and for which words and size. */
type Outcome = { of: string } & ({ files: MadeFiles } | { error: string });

/** Made here or in an earlier template's view; it only ever shows with its own words and size. */
let outcome: Outcome | undefined;
let making = false;

/** One template, open: its picture, the customer's words, its size, and the files once they are made. */
export class OneTemplate {
  private readonly values: Values;
  private size: number;
  /** What the size box holds; `size` is the last good one. */
  private typedSize: string;
  private preview: CutPreview | undefined;
  private trouble = '';
  private drawing = false;
  private timer = 0;
  private asked = 0;
  private said: { text: string; bad: boolean } | undefined;

  constructor(
    private readonly template: CutTemplate,
    private readonly library: CutLibrary,
    /** The template as its card shows it, until the first large picture has come. */
    private picture: Picture | undefined,
    private readonly around: Around,
  ) {
    this.values = Object.fromEntries(template.fields.map(({ key, def }) => [key, def]));
    this.size = template.size;
    this.typedSize = String(template.size);
    this.refresh(0);
  }

  focus(): void {
    this.around.body.querySelector<HTMLElement>('.cut-form :is(input, select)')?.focus();
  }

  view(): Drawn {
    const { template, library, around } = this;
    return oneOpen({
      back: 'All templates',
      onback: () => around.back(),
      backIn: 'side',
      beside: el('span.tag', library.uses[template.use]),
      make: () => void this.make(),
      wide: this.stage(),
      side: this.form(),
    });
  }

  private stage(): Drawn {
    const { preview, picture, trouble } = this;
    const warning = trouble || preview?.warnings.join(' ');
    return el(
      'div.cut-design',
      el(
        'div.stage',
        { class: picture?.dark ? 'dark' : '', 'aria-busy': String(this.drawing) },
        picture && el('img', { src: picture.url, alt: `Picture of ${this.template.name}` }),
        this.drawing && el('span.corner.spinner', 'Updating...'),
      ),
      el(
        'div.row',
        el('strong', preview?.sizeText ?? '\u00A0'),
        el(
          'ul.cut-layers',
          { 'aria-label': 'Layers (one per color)' },
          preview?.layers.map(({ name, color }, i) =>
            el('li', { key: i }, el('i', { style: { background: color } }), name),
          ),
        ),
      ),
      el('p.message', { class: trouble ? 'bad' : 'warn', role: 'status' }, warning),
    );
  }

  private form(): Drawn {
    const { template, library } = this;
    const now = outcome?.of === this.key() ? outcome : undefined;
    const files = now && 'files' in now ? now.files : undefined;
    return el(
      'div.cut-form',
      { key: template.id },
      el('h2', template.name),
      el(
        'div.fields',
        template.fields.length === 0 && el('p.whole', 'Nothing to fill in: this one is ready as it is.'),
        template.fields.map((field) =>
          fieldFor(field, this.values[field.key]!, library.fonts, (value) => {
            this.values[field.key] = value;
            this.change();
          }),
        ),
        sizeField(template, this.typedSize, this.size, (typed) => {
          this.typedSize = typed;
          if (!this.sizeIsGood() || Number(typed) === this.size) {
            this.around.changed();
            return;
          }
          this.size = Number(typed);
          this.change();
        }),
      ),
      el(
        'div',
        { class: files ? '' : 'at-hand' },
        press(
          making ? 'Making your files...' : 'Make my files',
          () => void this.make(),
          files ? 'block big' : 'block big primary',
          { id: 'cutlMake', disabled: !this.sizeIsGood(), 'aria-busy': making ? 'true' : undefined },
        ),
      ),
      el('p.message.bad', { role: 'status' }, now && 'error' in now && now.error),
      el('div.cut-done', { role: 'status' }, files && this.done(files)),
      el('p.hint', library.licence),
    );
  }

  private done({ files, sizeText }: MadeFiles): Drawn {
    const svg = files[0]!.path;
    return [
      el('h3.message.good', 'Your files are ready'),
      el('p.hint', `${sizeText}. Saved in your Documents › Pelmora › Models folder.`),
      el(
        'ul.files',
        files.map(({ path, type, label }) =>
          fileRow(
            type,
            label,
            press('Save a copy', () => this.say(plm.t3d.save(path), 'Your copy is saved.'), 'small'),
          ),
        ),
      ),
      press('Show in folder', () => this.say(plm.t3d.open(svg, 'folder')), 'block primary', {
        id: 'cutlShow',
      }),
      this.said && el('p.message', { class: this.said.bad ? 'bad' : 'good' }, this.said.text),
      globalThis.PLM_STUDIO_OPEN && this.prints(svg),
      el(
        'p.hint',
        'Cricut: Upload the SVG. Silhouette Studio Basic: open the DXF. Lasers: import the SVG or DXF.',
      ),
    ];
  }

  private prints(input: string): Drawn {
    const { word, mm, params, stencil } = to3d(this.template, this.size);
    const open = (recipe: string, fields: typeof params) => () => {
      this.around.close();
      return globalThis.PLM_STUDIO_OPEN?.({ recipe, input, params: fields });
    };
    return el(
      'div.row',
      'Make it a 3D print:',
      press(`${word} (${mm} mm)`, open('logo_maker', params), 'small'),
      press(`Stencil (${stencil} mm)`, open('stencil', { size: stencil }), 'small'),
    );
  }

  private async say(answer: Promise<{ ok: boolean; error?: string }>, good = ''): Promise<void> {
    const { ok, error } = await attempt(answer);
    this.said = ok ? { text: good, bad: false } : error ? { text: error, bad: true } : undefined;
    this.around.changed();
  }

  private sizeIsGood(): boolean {
    return isSize(this.typedSize, this.template);
  }

  /** The design as it is now. */
  private key(): string {
    return JSON.stringify([this.template.id, this.size, this.values]);
  }

  private change(): void {
    this.said = undefined;
    this.refresh(PAUSE_MS);
    this.around.changed();
  }

  private refresh(after: number): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => void this.drawAgain(), after);
  }

  private async drawAgain(): Promise<void> {
    const n = ++this.asked;
    this.drawing = true;
    this.around.changed();
    const answer = await attempt(cut.preview(this.template.id, this.values, this.size));
    if (n !== this.asked || ('stale' in answer && answer.stale)) return;
    this.drawing = false;
    if (answer.ok) {
      this.preview = answer;
      this.picture = pictureOf(answer);
      this.trouble = '';
    } else this.trouble = answer.error ?? "That can't be shown. Try other words.";
    this.around.changed();
  }

  private async make(): Promise<void> {
    if (making || !this.sizeIsGood()) return;
    making = true;
    outcome = undefined;
    this.said = undefined;
    const of = this.key();
    this.around.changed();
    const answer = await attempt(cut.export(this.template.id, this.values, this.size));
    making = false;
    outcome = answer.ok
      ? { of, files: answer }
      : { of, error: answer.error ?? "The files couldn't be made. Try again." };
    this.around.changed();
    this.around.body.querySelector('.cut-done')?.scrollIntoView({ block: 'nearest' });
  }
}
