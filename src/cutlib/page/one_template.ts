import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { fileRow, oneOpen, press } from '../../base/page/kit/drawn.js';
import type { CutTemplate } from '../core/catalog.js';
import type { CutLibrary, MadeFiles } from '../core/channels.js';
import { to3d } from '../core/to_3d.js';
import { done, news } from '../../base/page/kit/news.js';
import { cut } from './calls.js';
import { fieldFor } from './fields.js';
import { svgUrl, type Picture } from './pictures.js';
import { sizeField } from './size_field.js';
import { close, ST } from './state.js';
import '../../studio/page/api.js';

/** How long after the last key the picture is drawn again. */
const PAUSE_MS = 260;

interface Around {
  changed(): void;
  back(): void;
  body: Element;
}

/** What was made, or why it wasn't, and for which design; without one it shows with any. */
type Outcome = { of?: string } & ({ files: MadeFiles } | { error: string });

/** Made here or in an earlier template's view; files only ever show with their own words and size. */
let outcome: Outcome | undefined;
let timer = 0;
/** The newest picture asked for. */
let prevN = 0;

/** The design as it is now. */
function design(): string {
  return JSON.stringify([ST.t?.id, ST.size, ST.values]);
}

function tell(): void {
  const now = !outcome?.of || outcome.of === design() ? outcome : undefined;
  ST.result = now && 'files' in now ? now.files : null;
  ST.err = now && 'error' in now ? now.error : '';
}

/** One template, open: its picture, the customer's words, its size, and the files once they are made. */
export class OneTemplate {
  /** Whether the size box holds one that can be made; the state keeps the last. */
  private isSizeGood = true;
  private drawing = false;
  private said: { text: string; bad: boolean } | undefined;

  constructor(
    private readonly template: CutTemplate,
    private readonly library: CutLibrary,
    /** The template as its card shows it, until the first large picture has come. */
    private picture: Picture | undefined,
    private readonly around: Around,
  ) {
    ST.t = template;
    ST.values = Object.fromEntries(template.fields.map(({ key, def }) => [key, def]));
    ST.size = template.size;
    ST.prev = null;
    ST.prevErr = '';
    prevN++;
    tell();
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
      make: () => void this.makeFiles(),
      wide: this.paintPreview(),
      side: this.form(),
    });
  }

  private paintPreview(): Drawn {
    const { picture } = this;
    const { prev, prevErr } = ST;
    const warning = prevErr || prev?.warnings.join(' ');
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
        el('strong', prev?.sizeText ?? '\u00A0'),
        el(
          'ul.cut-layers',
          { 'aria-label': 'Layers (one per color)' },
          prev?.layers.map(({ name, color }, i) =>
            el('li', { key: i }, el('i', { style: { background: color } }), name),
          ),
        ),
      ),
      news(warning, prevErr ? 'bad' : 'warn'),
    );
  }

  private form(): Drawn {
    const { template, library } = this;
    const { result: files, busy: making } = ST;
    return el(
      'div.cut-form',
      { key: template.id },
      el('h2', template.name),
      el(
        'div.fields',
        template.fields.length === 0 && el('p.whole', 'Nothing to fill in: this one is ready as it is.'),
        template.fields.map((field) =>
          fieldFor(field, ST.values[field.key]!, library.fonts, (value) => {
            ST.values[field.key] = value;
            this.change();
          }),
        ),
        sizeField(template, ST.size, this.isSizeGood, (mm) => {
          this.isSizeGood = mm !== null;
          if (mm === null || mm === ST.size) return this.around.changed();
          ST.size = mm;
          this.change();
        }),
      ),
      el(
        'div',
        { class: files ? '' : 'at-hand' },
        press(
          making ? 'Making your files...' : 'Make my files',
          () => void this.makeFiles(),
          files ? 'block big' : 'block big primary',
          { id: 'cutlMake', disabled: !this.isSizeGood, 'aria-busy': making ? 'true' : undefined },
        ),
      ),
      news(ST.err, 'bad'),
      done(files && 'Your files are ready', files && this.made(files)),
      el('p.hint', library.licence),
    );
  }

  private made({ files, sizeText }: MadeFiles): Drawn {
    const svg = files[0]!.path;
    return [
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
      news(this.said?.text, this.said?.bad ? 'bad' : 'good'),
      globalThis.PLM_STUDIO_OPEN && this.prints(svg),
      el(
        'p.hint',
        'Cricut: Upload the SVG. Silhouette Studio Basic: open the DXF. Lasers: import the SVG or DXF.',
      ),
    ];
  }

  private prints(input: string): Drawn {
    const { word, mm, params, stencil } = to3d(this.template, ST.size);
    const open = (recipe: string, fields: typeof params) => () => {
      close();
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

  private change(): void {
    this.said = undefined;
    tell();
    this.refresh(PAUSE_MS);
    this.around.changed();
  }

  private refresh(after: number): void {
    clearTimeout(timer);
    timer = window.setTimeout(() => void this.drawAgain(), after);
  }

  private async drawAgain(): Promise<void> {
    if (ST.t !== this.template) return;
    const n = ++prevN;
    this.drawing = true;
    this.around.changed();
    const answer = await attempt(cut.preview(this.template.id, ST.values, ST.size));
    if (n !== prevN || ST.t !== this.template || ('stale' in answer && answer.stale)) return;
    this.drawing = false;
    if (answer.ok) {
      ST.prev = answer;
      this.picture = { url: svgUrl(answer.svg), dark: answer.dark };
      ST.prevErr = '';
    } else ST.prevErr = answer.error ?? "That can't be shown. Try other words.";
    this.around.changed();
  }

  private async makeFiles(): Promise<void> {
    if (ST.busy || !this.isSizeGood) return;
    ST.busy = true;
    outcome = undefined;
    tell();
    this.said = undefined;
    const of = design();
    this.around.changed();
    const answer = await attempt(cut.export(this.template.id, ST.values, ST.size));
    ST.busy = false;
    if (answer.ok) outcome = { of, files: answer };
    else {
      const error = answer.error ?? "The files couldn't be made. Try again.";
      // Whoever has typed the next name meanwhile would take the last files for made.
      outcome = of === design() ? { of, error } : { error: `Your last files weren't made. ${error}` };
    }
    tell();
    this.around.changed();
    this.around.body.querySelector('.done')?.scrollIntoView({ block: 'nearest' });
  }
}
