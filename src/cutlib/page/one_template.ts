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

/** Time from the last keystroke until the preview is updated. */
const PAUSE_MS = 260;

interface Around {
  changed(): void;
  back(): void;
  body: Element;
}

/**
 * The result of an export: the files or the error. It is shown only with the design `of`, or with every design if
 * `of` is missing.
 */
type Outcome = { of?: string } & ({ files: MadeFiles } | { error: string });

/** The outcome of the last export, even if that was for another template. */
let outcome: Outcome | undefined;
let timer = 0;
/** Number of the newest preview request. Answers to older requests are ignored. */
let prevN = 0;

/** Identifies the design on screen: the template, its size and the values of its fields. */
function design(): string {
  return JSON.stringify([ST.t?.id, ST.size, ST.values]);
}

function showOutcome(): void {
  const shown = !outcome?.of || outcome.of === design() ? outcome : undefined;
  ST.result = shown && 'files' in shown ? shown.files : null;
  ST.err = shown && 'error' in shown ? shown.error : '';
}

/** The view of one template: the preview, the form for its fields and its size, and the finished files. */
export class OneTemplate {
  /** Whether the typed size is valid. `ST.size` keeps the last valid one. */
  private isSizeGood = true;
  private isUpdating = false;
  private message: { text: string; bad: boolean } | undefined;

  constructor(
    private readonly template: CutTemplate,
    private readonly library: CutLibrary,
    /** The preview. Until the first one arrives, the picture from the template's card. */
    private picture: Picture | undefined,
    private readonly around: Around,
  ) {
    ST.t = template;
    ST.values = Object.fromEntries(template.fields.map(({ key, def }) => [key, def]));
    ST.size = template.size;
    ST.prev = null;
    ST.prevErr = '';
    prevN++;
    showOutcome();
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
        { class: picture?.dark ? 'dark' : '', 'aria-busy': String(this.isUpdating) },
        picture && el('img', { src: picture.url, alt: `Picture of ${this.template.name}` }),
        this.isUpdating && el('span.corner.spinner', 'Updating...'),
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
      done(files && 'Your files are ready', files && this.madeFiles(files)),
      el('p.hint', library.licence),
    );
  }

  private madeFiles({ files, sizeText }: MadeFiles): Drawn {
    const svg = files[0]!.path;
    return [
      el('p.hint', `${sizeText}. Saved in your Documents › Pelmora › Models folder.`),
      el(
        'ul.files',
        files.map(({ path, type, label }) =>
          fileRow(
            type,
            label,
            press('Save a copy', () => this.showResult(plm.t3d.save(path), 'Your copy is saved.'), 'small'),
          ),
        ),
      ),
      press('Show in folder', () => this.showResult(plm.t3d.open(svg, 'folder')), 'block primary', {
        id: 'cutlShow',
      }),
      news(this.message?.text, this.message?.bad ? 'bad' : 'good'),
      globalThis.PLM_STUDIO_OPEN && this.printButtons(svg),
      el(
        'p.hint',
        'Cricut: Upload the SVG. Silhouette Studio Basic: open the DXF. Lasers: import the SVG or DXF.',
      ),
    ];
  }

  private printButtons(input: string): Drawn {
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

  private async showResult(answer: Promise<{ ok: boolean; error?: string }>, good = ''): Promise<void> {
    const { ok, error } = await attempt(answer);
    this.message = ok ? { text: good, bad: false } : error ? { text: error, bad: true } : undefined;
    this.around.changed();
  }

  private change(): void {
    this.message = undefined;
    showOutcome();
    this.refresh(PAUSE_MS);
    this.around.changed();
  }

  private refresh(after: number): void {
    clearTimeout(timer);
    timer = window.setTimeout(() => void this.updatePreview(), after);
  }

  private async updatePreview(): Promise<void> {
    if (ST.t !== this.template) return;
    const request = ++prevN;
    this.isUpdating = true;
    this.around.changed();
    const answer = await attempt(cut.preview(this.template.id, ST.values, ST.size));
    if (request !== prevN || ST.t !== this.template || ('stale' in answer && answer.stale)) return;
    this.isUpdating = false;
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
    showOutcome();
    this.message = undefined;
    const of = design();
    this.around.changed();
    const answer = await attempt(cut.export(this.template.id, ST.values, ST.size));
    ST.busy = false;
    if (answer.ok) outcome = { of, files: answer };
    else {
      const error = answer.error ?? "The files couldn't be made. Try again.";
      // The owner may have typed the next name already, and would believe that the last files were made.
      outcome = of === design() ? { of, error } : { error: `Your last files weren't made. ${error}` };
    }
    showOutcome();
    this.around.changed();
    this.around.body.querySelector('.done')?.scrollIntoView({ block: 'nearest' });
  }
}
