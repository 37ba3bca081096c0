import { Matrix4, Vector3 } from 'three';
import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { fieldOf, fileRow, press, running as runningBar } from '../../../base/page/kit/drawn.js';
import { MOTION_PROGRESS, type MotionCalls } from '../../../motion/core/channels.js';
import type { GameOptions, KeyPose, Level, MotionRequest, Studio } from '../../../motion/core/spec.js';
import type { Vec } from '../../../editor/core/contract.js';
import { onTheWay, type ViewMotion } from '../../core/motion_preview.js';
import type { Part } from '../../core/parts.js';
import { middleOf, sizeOf, together } from '../../core/place.js';
import { chosenIds, shownModel } from '../actions.js';
import { segments, slider } from '../frame/tool_button.js';
import type { Panel } from '../panels.js';
import { redraw, redrawNow, say, shop } from '../shop.js';
import { about } from '../view/gizmo.js';
import { stage } from '../view/view.js';

const film = calls<MotionCalls>('motion');

type Options = readonly (readonly [id: string, label: string])[];
interface Preset {
  id: string;
  label: string;
  about: string;
  /** Only for a starter figure. */
  figure?: true;
  /** Its own choices, by the request's field. */
  more?: readonly { field: string; label: string; options: Options }[];
  request: MotionRequest;
}

const CLOTH = {
  field: 'color',
  label: 'Cloth',
  options: [
    ['red', 'Red'],
    ['white', 'White'],
    ['black', 'Black'],
    ['blue', 'Blue'],
    ['gold', 'Gold'],
  ],
} as const;

/** One click makes each of them good to post; what is below only refines it. */
const PRESETS: readonly Preset[] = [
  {
    id: 'still',
    label: 'Photo',
    about: 'One studio photo.',
    request: { kind: 'still' },
  },
  {
    id: 'fly',
    label: 'Fly in',
    about: 'The parts fly in one by one.',
    request: { kind: 'logo', motion: 'fly' },
    more: [
      {
        field: 'from',
        label: 'From',
        options: [
          ['left', 'The left'],
          ['right', 'The right'],
          ['top', 'Above'],
          ['back', 'Behind'],
        ],
      },
    ],
  },
  {
    id: 'bounce',
    label: 'Bounce',
    about: 'Falls and bounces into place.',
    request: { kind: 'logo', motion: 'bounce' },
  },
  {
    id: 'assemble',
    label: 'Comes together',
    about: 'Pieces gather into the model.',
    request: { kind: 'logo', motion: 'assemble' },
  },
  {
    id: 'shatter',
    label: 'Shatters',
    about: 'Breaks into pieces.',
    request: { kind: 'logo', motion: 'shatter' },
  },
  {
    id: 'path',
    label: 'Float',
    about: 'Floats along a path. Loops.',
    request: { kind: 'logo', motion: 'path' },
    more: [
      {
        field: 'path',
        label: 'Along',
        options: [
          ['circle', 'A circle'],
          ['figure8', 'An eight'],
          ['wave', 'A wave'],
          ['arc', 'An arc'],
        ],
      },
    ],
  },
  {
    id: 'drop',
    label: 'Drop',
    about: 'Falls onto the table, as in life.',
    request: { kind: 'drop', apart: true },
  },
  {
    id: 'unveil',
    label: 'Unveil',
    about: 'A cloth is lifted off it.',
    request: { kind: 'cloth', cloth: 'unveil' },
    more: [CLOTH],
  },
  {
    id: 'drape',
    label: 'Drape',
    about: 'A cloth sinks over it.',
    request: { kind: 'cloth', cloth: 'drape' },
    more: [CLOTH],
  },
  ...(['wave', 'walk', 'run', 'dance'] as const).map((clip): Preset => ({
    id: clip,
    label: { wave: 'Wave', walk: 'Walk', run: 'Run', dance: 'Dance' }[clip],
    about: 'Your figure moves.',
    figure: true,
    request: { kind: 'clip', clip },
  })),
  {
    id: 'pose',
    label: 'From pose to pose',
    about: 'You pick the poses.',
    figure: true,
    request: { kind: 'pose', loop: true },
  },
];

const LOOKS: Options = [
  ['studio', 'Studio'],
  ['white', 'White'],
  ['dark', 'Dark'],
  ['sunset', 'Sunset'],
  ['neon', 'Neon'],
  ['outdoor', 'Outdoors'],
];
const CAMERAS: Options = [
  ['three_quarter', 'From the side a little'],
  ['front', 'From the front'],
  ['side', 'From the side'],
  ['low', 'From below'],
  ['top', 'From above'],
  ['close', 'Close up'],
];
const MOVES: Options = [
  ['still', 'Stands still'],
  ['orbit', 'Glides round it'],
  ['push', 'Comes closer'],
  ['turntable', 'Once all the way round'],
];
const SIZES: Options = [
  ['tall', 'Upright, for phones'],
  ['square', 'Square'],
  ['480p', 'Wide, small'],
  ['720p', 'Wide'],
  ['1080p', 'Wide, large'],
];
const POSES: Options = [
  ['current', 'As it stands now'],
  ['standing', 'Standing'],
  ['relaxed', 'Relaxed'],
  ['hips', 'Hands on hips'],
  ['wave', 'Waving'],
  ['crossed', 'Arms crossed'],
  ['walk', 'Walking'],
  ['run', 'Running'],
  ['sit', 'Sitting'],
  ['hero', 'Hero'],
  ['hold', 'Holding something'],
  ['grip2', 'Both hands on a grip'],
  ['think', 'Thinking'],
];
const LEVELS: readonly (readonly [Level, string, string])[] = [
  ['full', 'Full', 'for close-ups'],
  ['medium', 'Medium', 'for most games'],
  ['light', 'Light', 'for phones and crowds'],
];

const now = {
  preset: 'still',
  seconds: 4,
  studio: {
    look: 'studio',
    camera: 'three_quarter',
    move: 'still',
    size: 'square',
    quality: 'quick',
  } as Partial<Studio>,
  keys: ['standing', 'wave', 'standing'] as KeyPose['pose'][],
  more: {} as Record<string, string>,
  levels: ['medium'] as Level[],
  life: false,
};

/** A job of the back end: it goes on when this panel closes. */
let job: { text: string; pct: number | null; quick: boolean } | null = null;
interface Made {
  token: string;
  name: string;
}
let made: Made[] = [];
on(MOTION_PROGRESS, ({ text, pct }) => {
  if (job) job = { ...job, text, pct };
  redraw();
});

function set(changes: Partial<typeof now>): void {
  Object.assign(now, changes);
  redraw();
}

const preset = () => PRESETS.find(({ id }) => id === now.preset)!;
const figureId = () => {
  const figures = shop.editing?.parts.filter(({ record }) => record.kind === 'figure') ?? [];
  return (figures.find(({ id }) => chosenIds().includes(id)) ?? figures[0])?.id;
};
const isStill = () => preset().request.kind === 'still';

function request(): MotionRequest {
  const { request: base, figure } = preset();
  return {
    ...base,
    ...now.more,
    seconds: now.seconds,
    studio: now.studio,
    ...(figure && { part: figureId() }),
    ...(base.kind === 'pose' && { keys: now.keys.map((pose) => ({ pose })) }),
  } as MotionRequest;
}

async function run<T extends { ok: boolean; error?: string; stopped?: boolean }>(
  work: Promise<T>,
  quick = false,
): Promise<T | null> {
  job = { text: 'Getting the model ready', pct: 0, quick };
  say();
  const answer = await attempt(work);
  job = null;
  if (!answer.ok) say(answer.error, !('stopped' in answer && answer.stopped));
  redraw();
  return answer.ok ? (answer as T) : null;
}

async function make(): Promise<void> {
  const answer = await run(film.make(...(await shownModel()), request()));
  if (answer?.ok) made = [answer, ...made].slice(0, 6);
  if (answer?.ok) say(`${answer.name} is in the model's folder.`);
}

async function games(): Promise<void> {
  const options: GameOptions = { levels: now.levels, scale: now.life ? 'life' : 'printed' };
  const answer = await run(film.game(...(await shownModel()), options));
  if (answer?.ok) made = [...answer.files, ...made].slice(0, 6);
  if (answer?.ok) say("Your game files are in the model's folder.");
}

function choice(label: string, value: string, options: Options, choose: (id: string) => void): Drawn {
  return fieldOf(
    label,
    el(
      'select.input',
      { value, onchange: (event) => choose((event.target as HTMLSelectElement).value) },
      options.map(([id, words]) => el('option', { key: id, value: id }, words)),
    ),
  );
}

/** The moments of a clip that say most. */
const CLIP_POSES = {
  wave: ['wave', 'relaxed', 'wave'],
  walk: ['walk', 'standing', 'walk'],
  run: ['run', 'standing', 'run'],
  dance: ['hero', 'wave', 'hips'],
};

/** A first look in the view: parts move there as they will, figures take the poses one after the other. */
let playing = 0;

function endPreview(): void {
  cancelAnimationFrame(playing);
  if (!playing) return;
  playing = 0;
  shop.rehearsal = null;
  stage().restore();
  redraw();
}

const canPreview = () => !['still', 'cloth'].includes(preset().request.kind);

function play(): unknown {
  if (playing) return endPreview();
  const { request: wanted, figure } = preset();
  if (figure) return playPoses(wanted.kind === 'clip' ? CLIP_POSES[wanted.clip!] : now.keys);
  const parts = shop.editing!.parts.filter(({ record }) => record.kind !== 'hole');
  const box = together(parts.map(({ record }) => record));
  if (!box) return undefined;
  const middle = middleOf(box);
  const size = Math.hypot(...sizeOf(box));
  const way = (wanted.kind === 'logo' ? wanted.motion : 'drop') as ViewMotion;
  const began = performance.now();
  const frame = () => {
    const t = (performance.now() - began) / 1000 / Math.min(4, now.seconds);
    if (t >= 1 || shop.editing?.busy) return endPreview();
    parts.forEach(({ id, record }, i) => {
      const own = middleOf(record);
      const out = own.map((v, k) => v - middle[k]) as unknown as Vec;
      const { move, turn } = onTheWay(way, t, { i, of: parts.length, out }, size, now.more.from);
      const turned = about(new Vector3(...own), new Matrix4().makeRotationZ((turn * Math.PI) / 180));
      stage().preview([id], new Matrix4().makeTranslation(...move).multiply(turned));
    });
    playing = requestAnimationFrame(frame);
    return undefined;
  };
  playing = requestAnimationFrame(frame);
  redraw();
  return undefined;
}

async function playPoses(poses: readonly string[]): Promise<void> {
  const id = figureId();
  if (!id) return;
  playing = -1;
  const known = new Map<string, readonly Part[]>();
  for (const pose of poses) {
    if (pose !== 'current' && !known.has(pose)) {
      const answer = await shop.editing!.rehearse([{ op: 'pose', id, pose }]);
      if (!answer.ok) break;
      known.set(pose, answer.parts);
    }
    if (!playing) break;
    shop.rehearsal = known.get(pose) ?? null;
    redrawNow();
    await new Promise((next) => setTimeout(next, 1200));
  }
  endPreview();
}

const studio = (change: object) => set({ studio: { ...now.studio, ...change } });

function poses(): Drawn {
  return el(
    'div.stack.tight',
    { key: 'poses' },
    now.keys.map((pose, i) =>
      el(
        'div.row.pose',
        { key: i },
        el(
          'select.input.grow',
          {
            value: pose,
            'aria-label': `Pose ${i + 1}`,
            onchange: (event) =>
              set({
                keys: now.keys.map((old, k) =>
                  k === i ? ((event.target as HTMLSelectElement).value as KeyPose['pose']) : old,
                ),
              }),
          },
          POSES.map(([id, words]) => el('option', { key: id, value: id }, words)),
        ),
        now.keys.length > 2 &&
          press('✕', () => set({ keys: now.keys.filter((_, k) => k !== i) }), 'small quiet', {
            title: 'Take this pose out',
          }),
      ),
    ),
    now.keys.length < 8 && press('Add a pose', () => set({ keys: [...now.keys, 'relaxed'] }), 'small'),
  );
}

function filming(): Drawn {
  const figure = figureId();
  const { look, camera, move, size, quality } = now.studio;
  const { request: chosen } = preset();
  return el(
    'section.stack.tight',
    { key: 'film' },
    el('h3', 'Make a video or photo'),
    el(
      'div.presets',
      PRESETS.filter((one) => !one.figure || figure).map(({ id, label, about, request: one }) =>
        el(
          'button',
          {
            key: id,
            type: 'button',
            title: about,
            'data-preset': id,
            'aria-pressed': String(id === now.preset),
            onclick: () =>
              set({
                preset: id,
                seconds: one.seconds ?? 4,
                more: {},
                studio: {
                  ...now.studio,
                  size:
                    one.kind === 'still' ? 'square' : now.studio.size === 'square' ? '720p' : now.studio.size,
                },
              }),
          },
          label,
        ),
      ),
    ),
    el('p.hint', preset().about),
    chosen.kind === 'pose' && poses(),
    preset().more?.map(({ field, label, options }) =>
      choice(label, now.more[field] ?? options[0][0], options, (id) =>
        set({ more: { ...now.more, [field]: id } }),
      ),
    ),
    choice('Look', look!, LOOKS, (id) => studio({ look: id })),
    el(
      'details.fold',
      { key: 'camera' },
      el('summary', 'Camera and size'),
      el(
        'div.stack.tight',
        choice('Seen', camera!, CAMERAS, (id) => studio({ camera: id })),
        !isStill() && choice('The camera', move!, MOVES, (id) => studio({ move: id })),
        choice('Size', size!, SIZES, (id) => studio({ size: id })),
        !isStill() &&
          chosen.kind !== 'pose' &&
          slider({
            label: 'Length',
            min: 1,
            max: 12,
            value: now.seconds,
            unit: 's',
            oninput: (seconds) => set({ seconds }),
          }),
        isStill() &&
          el(
            'label.check',
            el('input', {
              type: 'checkbox',
              checked: now.studio.transparent === true,
              onchange: () => studio({ transparent: !now.studio.transparent }),
            }),
            el('span', 'No background'),
          ),
      ),
    ),
    !isStill() &&
      segments(
        'Quality',
        [
          { id: 'quick', label: 'Quick' },
          { id: 'best', label: 'Best, takes longer' },
        ],
        quality!,
        (id) => studio({ quality: id }),
      ),
  );
}

const told = async (call: Promise<{ ok: boolean; error?: string }>) => {
  const answer = await attempt(call);
  if (!answer.ok) say(answer.error, true);
};

function results(): Drawn {
  return (
    made.length > 0 &&
    el(
      'section.stack.tight',
      { key: 'made' },
      el('h3', 'Made just now'),
      el(
        'ul.files',
        made.map(({ token, name }) =>
          fileRow(
            name.split('.').at(-1)!,
            name,
            press('Open', () => told(film.open(token)), 'small'),
            press('Show', () => told(film.show(token)), 'small quiet'),
          ),
        ),
      ),
    )
  );
}

function gaming(): Drawn {
  const figure = figureId();
  return el(
    'section.stack.tight',
    { key: 'game' },
    el('h3', 'Game files'),
    el('p.hint', 'Lighter copies of the model with their colors painted on, as GLB for game engines.'),
    LEVELS.map(([id, label, about]) =>
      el(
        'label.check',
        { key: id },
        el('input', {
          type: 'checkbox',
          checked: now.levels.includes(id),
          onchange: () =>
            set({
              levels: now.levels.includes(id) ? now.levels.filter((one) => one !== id) : [...now.levels, id],
            }),
        }),
        el('span', `${label} `, el('small', about)),
      ),
    ),
    figure &&
      el(
        'label.check',
        el('input', { type: 'checkbox', checked: now.life, onchange: () => set({ life: !now.life }) }),
        el('span', 'As tall as a person'),
      ),
    press('Make game files', games, 'block', {
      id: 'wsGame',
      disabled: job !== null || !now.levels.length || !shop.editing?.parts.length,
    }),
  );
}

export const motion: Panel = {
  id: 'wsMotionBtn',
  label: 'Motion',
  title: 'Videos, photos and game files',
  icon: 'motion',
  group: 'out',
  closed: endPreview,
  side: () => [
    filming(),
    el(
      'section.make',
      { key: 'make' },
      job
        ? runningBar({
            part: job.pct === null ? undefined : job.pct / 100,
            line: job.text,
            onstop: () => film.stop(),
          })
        : [
            canPreview() &&
              press(playing ? 'Stop the preview' : 'Preview in the view', play, 'block', {
                id: 'wsPlay',
                key: 'play',
              }),
            press(isStill() ? 'Take the photo' : 'Make the video', make, 'block primary', {
              id: 'wsFilm',
              disabled: !shop.editing?.parts.length,
            }),
          ],
    ),
    results(),
    gaming(),
  ],
};
