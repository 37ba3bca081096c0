import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { running as runningBar } from '../../../base/page/kit/drawn.js';
import { MOTION_PROGRESS, type MotionCalls } from '../../../motion/core/channels.js';
import type { GameOptions, MotionRequest } from '../../../motion/core/spec.js';
import { modelName, shownModel } from '../actions.js';
import { madeFileRow } from '../frame/made_file.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { madeToPhone } from '../to_phone.js';
import { figureId, filmChoices, preset } from './picked.js';

const film = calls<MotionCalls>('motion');

/** What the back end is making. It goes on when the panel closes or the owner opens another model. */
let job: { text: string; pct: number | null; model?: string; title: string } | null = null;
/** The last files that were made. `model` is the uid of the model that they were made from. */
let madeFiles: readonly { token: string; name: string; model?: string }[] = [];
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
    // Another job was started at the same moment. The back end refuses this one, and the other keeps its progress.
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
    ...filmChoices.more,
    seconds: filmChoices.seconds,
    studio: filmChoices.studio,
    ...(figure && { part: figureId() }),
    ...(base.kind === 'pose' && { keys: filmChoices.keys.map((pose) => ({ pose })) }),
  } as MotionRequest;
}

export async function makeFilm(): Promise<void> {
  const model = workshop.item?.uid;
  const answer = await run('A film', film.make(...(await shownModel()), request()));
  if (!answer?.ok) return;
  madeFiles = [{ ...answer, model }, ...madeFiles].slice(0, 6);
  tell(`${answer.name} is in the model's folder.`);
}

export async function makeGameFiles(options: GameOptions): Promise<void> {
  const model = workshop.item?.uid;
  const name = modelName();
  const answer = await run('Game files', film.game(...(await shownModel()), options));
  if (!answer?.ok) return;
  madeFiles = [...answer.files.map((file) => ({ ...file, model })), ...madeFiles].slice(0, 6);
  tell(`The game files of ${name} are in its folder.`);
}

export const progress = (): Drawn =>
  job &&
  runningBar({
    part: job.pct === null ? undefined : job.pct / 100,
    line: job.model === workshop.item?.uid ? job.text : `${job.title}: ${job.text}`,
    onstop: () => film.stop(),
  });

export const results = (): Drawn =>
  madeFiles.length > 0 &&
  el(
    'section.stack.tight',
    { key: 'made' },
    el('h3', 'Made just now'),
    el(
      'ul.files',
      madeFiles.map((file) => [
        madeFileRow(file, film),
        file.model === workshop.item?.uid && madeToPhone(file.name),
      ]),
    ),
  );
