import type { Attachment } from '../../ai/core/request.js';

/** What comes of a job: a text, a picture, a 3D model, or what the Business Manager's own rules make of it. */
const KINDS = ['text', 'picture', 'model', 'managed'] as const;
export type JobKind = (typeof KINDS)[number];

export interface ResearchSource {
  title: string;
  url: string;
  [field: string]: unknown;
}

export interface LookupOutcome {
  hint?: boolean;
  stopped?: boolean;
  brief?: string;
  sources?: ResearchSource[];
  cost?: number;
  note?: string;
}

/** What a caller may add to a task. */
export interface JobExtra {
  /** Said when the job is given: by the time it runs, whoever has that desk may do other work. */
  kind?: JobKind;
  /** Open the 3D Workshop's live view when the build starts. */
  watch?: boolean;
  /** An Image to 3D job for the 3D designer. */
  meshy?: boolean;
  /** The agent stands in for one whose desk does other work by now. */
  standsIn?: boolean;
  /** Rebuild a model split into printable pieces. */
  pieces?: boolean;
  /** A picture meant to become a 3D model. */
  for3d?: boolean;
  /** A change of the picture or model in that Inbox item, and when the owner asked for it. */
  changes?: string;
  asked?: number;
  /** The project file of the model to revise. */
  from?: string;
  /** The project file of what a build had made when it failed: tried again, it goes on from there. */
  built?: string;
  /** A follow-up in the conversation of that Inbox item. */
  threadOf?: string;
  /** The full text to send in place of the task. */
  prompt?: string;
  /** A report that must say so when it has no web notes. */
  report?: boolean;
  /** The numbers of My shop go along, whatever the task's words are. */
  shop?: boolean;
  /** Always look the task up, with these questions. */
  research?: boolean;
  rsQuestions?: string[];
  /** What was looked up for it before its answer failed: tried again, that isn't paid for again. */
  notes?: LookupOutcome;
  /** A Business Manager job: its kind, and what it is about. */
  biz?: string;
  bizFor?: ManagerWork;
  /** Called when its owner has stopped it or taken it out of the queue. Never saved with the job. */
  calledOff?: () => void;
}

export interface ManagerWork {
  product?: string;
  /** A Library design's id. */
  design?: string;
  /** A buyer's personalization code and its order. */
  code?: string;
  orderId?: string;
  /** The seller has looked at what is doubtful about that code. */
  agreed?: boolean;
  /** The product card it belongs to, by its Inbox item. */
  card?: string;
  /** The owner agreed to the one-time download of the photo AI. */
  photoDl?: boolean;
  /** The plan's Inbox item and the job in it. */
  planUid?: string;
  jobRef?: string;
  /** What is remembered once it is done. The title must not hold what a buyer typed. */
  log?: { title: string; job?: string };
}

const EXTRAS: Record<Exclude<keyof JobExtra, 'calledOff'>, true> = {
  kind: true,
  standsIn: true,
  watch: true,
  meshy: true,
  pieces: true,
  for3d: true,
  changes: true,
  asked: true,
  from: true,
  built: true,
  threadOf: true,
  prompt: true,
  report: true,
  shop: true,
  research: true,
  rsQuestions: true,
  notes: true,
  biz: true,
  bizFor: true,
};

/** What a job was started with, beside its task and its files. */
export function extraOf(job: JobExtra): JobExtra {
  return Object.fromEntries(
    Object.entries(job).filter(([name, value]) => Object.hasOwn(EXTRAS, name) && value !== undefined),
  );
}

/** What kind of work a job is. One that doesn't say so is what was asked for, or else what its agent does. */
export function kindOf(job: JobExtra, agent?: Partial<Record<'biz' | 'img' | 't3d', boolean>>): JobKind {
  if (job.kind && KINDS.includes(job.kind)) return job.kind;
  if (job.biz) return 'managed';
  if (job.threadOf || job.report) return 'text';
  if (job.meshy || job.from) return 'model';
  if (job.for3d) return 'picture';
  return agent?.biz ? 'managed' : agent?.t3d ? 'model' : agent?.img ? 'picture' : 'text';
}

const MADE_AS = {
  img: 'picture',
  '3d': 'model',
  studio: 'text',
  biz: 'managed',
} as const satisfies Record<string, JobKind>;
export type ResultKind = keyof typeof MADE_AS;

/** What kind of work a result came of. A newer Pelmora may share results of kinds that aren't known here. */
export const madeAs = ({ kind }: { kind?: ResultKind }): JobKind => (kind && MADE_AS[kind]) ?? 'text';

/** One task for one agent. */
export interface AgentJob extends JobExtra {
  /** What an agent got has one, by which the note of work under way knows it. */
  uid?: string;
  task: string;
  files: Attachment[];
}

export interface JobResult {
  text: string;
  inTok: number;
  outTok: number;
  searches: number;
  cost: number;
  provider: string;
  model: string;
  rsNote?: string;
  rsHint?: boolean;
  sources?: ResearchSource[];
  checked?: boolean;
}

/** The job an agent is running, with what only the run knows. */
export interface RunningJob extends AgentJob {
  started: number;
  aiId?: string;
  imgId?: string;
  wsId?: string;
  status?: string;
  looking?: boolean;
  /** US dollars that were counted for it already. */
  spent?: number;
  /** Meshy is at work on its picture, and keeps what comes of it. */
  figure?: boolean;
  /** Stop was clicked: the next step must not begin. */
  stopAsked?: boolean;
  result?: JobResult;
}

export type Point = [x: number, y: number];

/** One agent on screen; map pixels, never saved. */
export interface AgentRuntime {
  id: string;
  seat: Point;
  pos: Point;
  state: 'idle' | 'working' | 'delivering' | 'returning';
  path: Point[] | null;
  /** Index of the waypoint last reached. */
  seg: number;
  dir: 'up' | 'down' | 'left' | 'right';
  walkT: number;
  pause: number;
  queue: AgentJob[];
  job: RunningJob | null;
  /** Random, so that agents don't breathe in step. */
  phase: number;
  /** Milliseconds of the page clock until which the red "!" shows. */
  errorUntil: number;
  /** How far beside the desk's middle it hands over its work, so that nobody hides another or the owner. */
  aside?: number;
  /** A finished result whose walk is still owed, since the window was hidden. */
  pendingWalk?: boolean;
}
