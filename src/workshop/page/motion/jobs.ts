import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { running as runningBar } from '../../../base/page/kit/drawn.js';
import { MOTION_PROGRESS, type MotionCalls } from '../../../motion/core/channels.js';
import type { GameOptions, MotionRequest } from '../../../motion/core/spec.js';
import { modelName, shownModel } from '../actions.js';
import { madeFile } from '../frame/made_file.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { madeToPhone } from '../to_phone.js';
import { figureId, now, preset } from './picked.js';

const film = calls<MotionCalls>('motion');

/** A job of the back end: it goes on when the panel closes, and when the owner opens another model. */
let job: { text: string; pct: number | null; model?: string; title: string } | null = null;
/** `model`: the uid of the one that it was made of. */
let made: readonly { token: string; name: string; model?: string }[] = [];
on(MOTION_PROGRESS, (progress) => {
  if (job) job = { ...job, ...progress };
  redraw();
});

export const isMaking = () => job !== null;

function tell(text?: string, bad = false): void {
  say(text, bad);
  tellOffice(text, bad);
}

async function run<T extends { ok: boolean; error?: string; stopped?: boolean }>(
  what: string,
  work: Promise<T>,
): Promise<T | null> {
  if (job) {
    // Begun at the same moment: the back end refuses it, and the other keeps its progress.
    tell((await attempt(work)).error, true);
    return null;
  }
  const title = modelName();
  job = { text: 'Getting the model ready', pct: 0, model: workshop.item?.uid, title };
  say();
  const end = workshop.office.atWork({
    id: uid(),
    by: '3D Workshop',
    state: 'Making',
    task: () => `${what} of ${title}`,
    stop: () => void film.stop(),
  });
  const answer = await attempt(work);
  end();
  job = null;
  if (!answer.ok) tell(answer.error, !('stopped' in answer && answer.stopped));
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
  const model = workshop.item?.uid;
  const answer = await run('A film', film.make(...(await shownModel()), request()));
  if (!answer?.ok) return;
  made = [{ ...answer, model }, ...made].slice(0, 6);
  tell(`${answer.name} is in the model's folder.`);
}

export async function makeGameFiles(options: GameOptions): Promise<void> {
  const model = workshop.item?.uid;
  const name = modelName();
  const answer = await run('Game files', film.game(...(await shownModel()), options));
  if (!answer?.ok) return;
  made = [...answer.files.map((file) => ({ ...file, model })), ...made].slice(0, 6);
  tell(`The game files of ${name} are in its folder.`);
}

/** How far the job is; nothing when there is none. */
export const progress = (): Drawn =>
  job &&
  runningBar({
    part: job.pct === null ? undefined : job.pct / 100,
    line: job.model === workshop.item?.uid ? job.text : `${job.title}: ${job.text}`,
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
      made.map((file) => [madeFile(file, film), file.model === workshop.item?.uid && madeToPhone(file.name)]),
    ),
  );
