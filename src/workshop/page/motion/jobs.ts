import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { running as runningBar } from '../../../base/page/kit/drawn.js';
import { MOTION_PROGRESS, type MotionCalls } from '../../../motion/core/channels.js';
import type { GameOptions, MotionRequest } from '../../../motion/core/spec.js';
import { modelName, shownModel } from '../actions.js';
import { madeFile } from '../frame/made_file.js';
import { redraw, say, workshop } from '../state.js';
import { madeToPhone } from '../to_phone.js';
import { figureId, now, preset } from './picked.js';

const film = calls<MotionCalls>('motion');

/** A job of the back end: it goes on when the panel closes. */
let job: { text: string; pct: number | null } | null = null;
let made: readonly { token: string; name: string }[] = [];
on(MOTION_PROGRESS, (progress) => {
  if (job) job = progress;
  redraw();
});

export const isMaking = () => job !== null;

async function run<T extends { ok: boolean; error?: string; stopped?: boolean }>(
  what: string,
  work: Promise<T>,
): Promise<T | null> {
  job = { text: 'Getting the model ready', pct: 0 };
  say();
  const title = `${what} of ${modelName()}`;
  const end = workshop.office.atWork({
    id: uid(),
    by: '3D Workshop',
    state: 'Making',
    task: () => title,
    stop: () => void film.stop(),
  });
  const answer = await attempt(work);
  end();
  job = null;
  if (!answer.ok) say(answer.error, !('stopped' in answer && answer.stopped));
  redraw();
  return answer.ok ? (answer as T) : null;
}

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

export async function makeFilm(): Promise<void> {
  const answer = await run('A film', film.make(...(await shownModel()), request()));
  if (!answer?.ok) return;
  made = [answer, ...made].slice(0, 6);
  say(`${answer.name} is in the model's folder.`);
}

export async function makeGameFiles(options: GameOptions): Promise<void> {
  const answer = await run('Game files', film.game(...(await shownModel()), options));
  if (!answer?.ok) return;
  made = [...answer.files, ...made].slice(0, 6);
  say("Your game files are in the model's folder.");
}

/** How far the job is; nothing when there is none. */
export const progress = (): Drawn =>
  job &&
  runningBar({
    part: job.pct === null ? undefined : job.pct / 100,
    line: job.text,
    onstop: () => film.stop(),
  });

export const results = (): Drawn =>
  made.length > 0 &&
  el(
    'section.stack.tight',
    { key: 'made' },
    el('h3', 'Made just now'),
    el(
      'ul.files',
      made.map((file) => [madeFile(file, film), madeToPhone(file.name)]),
    ),
  );
