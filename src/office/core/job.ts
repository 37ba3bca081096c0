import type { Attachment } from '../../ai/core/request.js';

/** What a job produces. "managed" is work of the Business Manager, such as a daily plan. */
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

/** Options of a job, beside its task and its files. */
export interface JobExtra {
  /** Set when the job is given, because the agent's role may have changed by the time it runs. */
  kind?: JobKind;
  /** Open the 3D Workshop's live view when the build starts. */
  watch?: boolean;
  /** Meshy makes the 3D model from the attached picture. */
  meshy?: boolean;
  /** The agent does this for a colleague whose role has changed. */
  standsIn?: boolean;
  /** Rebuild a model split into printable pieces. */
  pieces?: boolean;
  /** The picture will be turned into a 3D model. */
  for3d?: boolean;
  /** Uid of the picture or model to change. */
  changes?: string;
  /** When the owner asked for the change, in milliseconds. */
  asked?: number;
  /** The project file of the model to revise. */
  from?: string;
  /** The project file that a failed build has left. Trying again continues from it. */
  built?: string;
  /** Uid of the result whose conversation this job continues. */
  threadOf?: string;
  /** The text that the AI gets instead of the task. */
  prompt?: string;
  /** A report for the owner. It has to say so if nothing was looked up on the web. */
  report?: boolean;
  /** Always give the AI the numbers of My shop. Without this, it gets them only if the task is about the shop. */
  shop?: boolean;
  /** Always look the task up on the web first, with `rsQuestions` if there are any. */
  research?: boolean;
  rsQuestions?: string[];
  /** Web notes of an earlier try that failed. They are reused, so that the look-up isn't paid for twice. */
  notes?: LookupOutcome;
  /** For a Business Manager job: its type, such as "listing", and what it is about. */
  biz?: string;
  bizFor?: ManagerWork;
  /** Called when the owner has stopped the job or removed it from the queue. This function is never saved. */
  calledOff?: () => void;
}

export interface ManagerWork {
  product?: string;
  /** A Library design's id. */
  design?: string;
  /** A buyer's personalization code and its order. */
  code?: string;
  orderId?: string;
  /** The owner has already checked what looks doubtful in that code. */
  agreed?: boolean;
  /** Uid of the result with the product card that this job belongs to. */
  card?: string;
  /** The owner agreed to the one-time download of the photo AI. */
  photoDl?: boolean;
  /** Uid of the plan that this job comes from, and the job's id in it. */
  planUid?: string;
  jobRef?: string;
  /**
   * The entry that the manager's record gets once this is done. Its title must not contain anything that a
   * buyer typed.
   */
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

/** The options of a job that may be saved: without its task, its files and `calledOff`. */
export function extraOf(job: JobExtra): JobExtra {
  return Object.fromEntries(
    Object.entries(job).filter(([name, value]) => Object.hasOwn(EXTRAS, name) && value !== undefined),
  );
}

/** The kind of work a job is. Without a `kind`, it follows from the other options, or else from the agent's role. */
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

/** The kind of job that made a result. Unknown kinds, synced from a newer Pelmora, count as text. */
export const madeAs = ({ kind }: { kind?: ResultKind }): JobKind => (kind && MADE_AS[kind]) ?? 'text';

/** One task for one agent. */
export interface AgentJob extends JobExtra {
  /** Set when the job is given to an agent. The list of jobs in progress (under_way.json) identifies jobs by it. */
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
  rsNote?: string;
  rsHint?: boolean;
  sources?: ResearchSource[];
  checked?: boolean;
}

/** The job that an agent is working on now, with its state. */
export interface RunningJob extends AgentJob {
  started: number;
  aiId?: string;
  imgId?: string;
  wsId?: string;
  status?: string;
  looking?: boolean;
  /** US dollars that are already counted for this job. */
  spent?: number;
  /** Meshy has started on the picture. It keeps the finished model, even if Pelmora is closed. */
  figure?: boolean;
  /** Stop was clicked: the next step must not begin. */
  stopAsked?: boolean;
}

export type Point = [x: number, y: number];

/** What an agent is doing, and where they are on the map in map pixels. This is never saved. */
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
  /**
   * Where the agent stands at the owner's desk: map pixels beside its middle, so that agents don't hide each
   * other or the owner.
   */
  aside?: number;
  /** A job was finished while the window was hidden. The walk to the owner's desk is shown later. */
  pendingWalk?: boolean;
}
