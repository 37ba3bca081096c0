import type { Failure, Result } from '../../base/core/result.js';
import type { HelperPlan, RawPlan } from './plan_rules.js';
import type { Setting } from './settings.js';

/** The open model as the AI gets to know it. Lengths are millimetres. */
export interface HelperModel {
  units: 'mm' | 'in';
  size: readonly number[];
  parts: readonly {
    id: string;
    name: string;
    size: readonly number[];
    /** Its left, front and bottom. */
    at?: readonly number[];
    kind?: 'body' | 'piece' | 'hole';
    /** What it can be made anew from. */
    settings?: readonly Setting[];
    /** Names of the settings that would undo what the owner cut or shaped by hand. */
    closed?: readonly string[];
  }[];
  selected: readonly string[];
  /** Starter figures, and where they can be cut. */
  bodies: readonly { id: string; name: string; found: readonly string[] }[];
}

export interface PlanRequest {
  text: string;
  provider: string;
  model: string;
  rates: { in: number; out: number };
  /** Dollars left this month, as the page counts. */
  left: number;
  context: HelperModel;
  jobId?: string;
}

interface Used {
  inTok: number;
  outTok: number;
  /** When it may be another than the one asked for. */
  model?: string;
}

/** `raw` comes along so that the plan can be checked again on the model as it is later. */
export type PlanAnswer =
  ({ ok: true; plan: HelperPlan; raw?: RawPlan | null } & Used) | (Failure & Partial<Used>);

/** Where a figure can be cut. */
export interface Landmarks {
  id: string;
  name: string;
  found: string[];
}

export interface HelperCalls {
  plan(request: PlanRequest): PlanAnswer;
  landmarks(sid: string, base: number, targets: readonly string[]): Result<{ bodies: Landmarks[] }>;
  /** Not ok: nothing ran under that id. */
  stop(jobId: string): { ok: boolean };
}
