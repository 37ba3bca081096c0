import { FIGURE_KEPT, type JobEvent } from '../../../threed/core/channels.js';
import { redraw, workshop } from '../state.js';
import type { Build, BuildStep, Job } from './build.js';

export const builds = new Map<string, Build>();
export const running = () => [...builds.values()].filter(({ end }) => !end);

export function begin(job: Job): Build {
  const build: Build = {
    ...job,
    status: 'Starting the 3D engine…',
    steps: [],
    said: '',
    cost: 0,
    faces: 0,
    glb: null,
    check: '',
    stopping: false,
    end: null,
  };
  // Removes finished builds that aren't in view. Their models are in the Inbox.
  for (const [id, { end }] of builds) if (end && workshop.build?.jobId !== id) builds.delete(id);
  builds.set(job.jobId, build);
  redraw();
  return build;
}

export function progress(event: JobEvent): void {
  const build = builds.get(event.jobId);
  // A build that fails reports its end twice.
  if (!build || build.end) return;
  switch (event.type) {
    case 'status':
      build.status = event.text;
      break;
    case 'step': {
      const { n, label, state, progress: part } = event;
      const step: BuildStep = { n, label, state, progress: part };
      const at = build.steps.findIndex((other) => other.n === n);
      if (at < 0) build.steps.push(step);
      else build.steps[at] = step;
      break;
    }
    case 'say':
      build.said = event.text;
      break;
    case 'usage':
      build.cost = event.cost;
      break;
    case 'model':
      Object.assign(build, { glb: event.glb, faces: event.faces });
      break;
    case 'preview':
      Object.assign(build, { check: event.png, checkLabel: event.label });
      break;
    case 'done':
      build.cost = event.cost;
      for (const step of build.steps)
        if (step.state === 'running') step.state = event.stopped ? 'error' : 'ok';
      build.end = { ok: !event.stopped, words: event.summary, done: event };
      break;
    case 'error':
      build.cost = event.cost;
      build.end = {
        ok: false,
        words: event.stopped
          ? `Stopped. ${event.kept ? FIGURE_KEPT : 'Nothing was built.'}`
          : (event.error ?? "The 3D model couldn't be built."),
      };
  }
  redraw();
}

export function stopping(jobId: string): void {
  const build = builds.get(jobId);
  if (build) build.stopping = true;
  redraw();
}
