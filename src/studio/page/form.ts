import { sysText } from '../../base/core/system_words.js';
import { el, markup, type Drawn } from '../../base/page/draw.js';
import { oneOpen, press, running } from '../../base/page/kit/drawn.js';
import { PROV } from '../../ai/core/providers.js';
import { EST_CREDITS, MESHY_PRICE } from '../../threed/core/meshy_price.js';
import { fieldsOf } from './fields.js';
import { stuInputHtml, thumbOf } from './inputs.js';
import { own } from './own.js';
import { resultOf, type WindowActions } from './result.js';
import { stopRun } from './runs.js';
import { CLOCK_SVG, signSvg } from './signs.js';
import { STU } from './state.js';
import { isOlder, stuModels, type StudioView } from './view.js';
import type { MakerDescriptor } from '../core/channels.js';
import { takesPicture, usesAi, usesMeshy } from '../core/values.js';

interface FormActions extends WindowActions {
  back(): void;
  make(): unknown;
  /** Returns the URL of a maker's example picture. */
  example(maker: string): string | undefined;
}

const soon = (id: string) => globalThis.PLM_PHOTO?.soon(id) ?? false;

export function stuBadges(d: MakerDescriptor): Drawn[] {
  return [
    soon(d.id) && el('span.tag', 'Coming soon'),
    usesAi(d) && el('span.tag.warn', 'Uses your AI key'),
    usesMeshy(d) && el('span.tag.warn', 'Uses Image to 3D credits'),
  ];
}

/**
 * Draws an open maker: its picture or models and its fields, and beside them the preview, the Make button and the
 * result.
 */
export function stuRenderForm(view: StudioView, actions: FormActions): Drawn {
  const { d } = view;
  return oneOpen({
    back: 'All makers',
    onback: () => actions.back(),
    forgets: true,
    make: () => actions.make(),
    wide: el(
      'div.stu-form',
      { class: d.group },
      el(
        'header.stu-head',
        markup(signSvg(d.icon), 'span.stu-sign.large'),
        el(
          'div',
          el('h2', d.title, stuBadges(d), d.est && el('span.tag.stu-est', markup(CLOCK_SVG, 'i'), d.est)),
          el('p', d.blurb),
        ),
      ),
      stuInputHtml(view, () => actions.changed()),
      el(
        'div.fields',
        fieldsOf(view, STU.fonts, () => actions.changed()),
      ),
    ),
    side: el('div.stu-side', { class: d.group }, stuSide(view, actions)),
  });
}

function stuSide(view: StudioView, actions: FormActions): Drawn {
  const { d, result, jobId, err, info, needKey } = view;
  const run = jobId ? STU.jobs.get(jobId) : undefined;
  const coming = soon(d.id);
  const message = err || info || (globalThis.PLM_PHOTO?.soonMsg(d.id) ?? '');
  return [
    preview(view, actions),
    d.tips && el('p.hint.stu-tip', el('b', 'Tip '), d.tips),
    running({
      ids: { box: 'stuRun', line: 'stuStatus', clock: 'stuTime' },
      hidden: !run,
      line: run ? run.status || 'Working…' : 'Starting…',
      clock: clock(run ? Date.now() - run.started : 0),
      onstop: () => jobId && stopRun(jobId),
      stopping: run?.stopping,
    }),
    resultOf(view, actions),
    el(
      'p.message#stuMsg',
      { class: err ? 'bad' : '', role: 'status' },
      message,
      needKey && [
        ' ',
        el('button.link', { type: 'button', onclick: () => settings(view, actions) }, 'Open Settings'),
      ],
    ),
    el(
      'div.stu-go',
      { class: result ? '' : 'at-hand' },
      press(
        run ? 'Making it…' : coming ? 'Coming soon' : result ? 'Make another' : 'Make it',
        // Not awaited, because the button would look busy. The form itself shows the progress.
        () => void actions.make(),
        result && !isOlder(view) ? 'block big' : 'block big primary',
        { id: 'stuGo', disabled: run !== undefined || coming },
      ),
      el(
        'p.hint#stuFoot',
        run ? 'You can close this window. It keeps going and lands in your inbox.' : coming ? '' : terms(d),
      ),
    ),
  ];
}

function clock(ms: number): string {
  const seconds = Math.round(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** Says how long the maker takes and what it costs. */
function terms(d: MakerDescriptor): string {
  const { provider } = own.office.S.settings;
  const cost = usesAi(d)
    ? `Uses your ${PROV[provider].label} key: a few cents.`
    : usesMeshy(d)
      ? `Uses about ${EST_CREDITS} Meshy credits (roughly ${MESHY_PRICE}).`
      : sysText`Made on this PC: free.`;
  return [d.est && `Takes ${d.est}.`, cost, 'Lands in your inbox.'].filter(Boolean).join(' ');
}

function settings({ needKey }: StudioView, actions: WindowActions): void {
  actions.close();
  void own.office.openSettings(needKey === 'meshy' ? { section: 'meshy' } : {});
}

function preview(view: StudioView, actions: FormActions): Drawn {
  const { d, vals, result, model } = view;
  const pic = takesPicture(d, vals) ? view.pic : null;
  const picked = stuModels(d).find(({ uid }) => uid === model);
  const real = result?.thumb ?? pic?.url ?? (d.needs === 'model' ? thumbOf(picked?.thumb) : undefined);
  const shown = real ?? actions.example(d.id);
  const compared = globalThis.PLM_PHOTO?.preview(view);
  return el(
    'div.stage#stuPrev',
    { class: real ? 'fit' : '' },
    compared ||
      (shown
        ? [
            result?.kind === 'model' &&
              result.thumb &&
              el('i', { style: { borderImageSource: `url(${result.thumb})` } }),
            el('img', { src: shown, alt: real ? 'Preview' : 'An example of what it makes' }),
            result?.thumb ? el('span.corner.ready', 'Ready') : !real && el('span.corner', 'Example'),
          ]
        : el(
            'div.stu-blank',
            markup(signSvg(d.icon), 'i'),
            soon(d.id)
              ? 'Coming soon in a free update'
              : d.output === 'model'
                ? 'Makes a 3D model you can print'
                : 'Makes files you can use right away',
          )),
  );
}
