import type { Failure, Result } from '../../base/core/result.js';
import type { HelperPlan, RawPlan } from './plan_rules.js';
import type { Setting } from './settings.js';

/** What the AI is told about the open model. Lengths are in millimeters. */
export interface HelperModel {
  units: 'mm' | 'in';
  size: readonly number[];
  parts: readonly {
    id: string;
    name: string;
    size: readonly number[];
    /** The position of its left, front and bottom side. */
    at?: readonly number[];
    kind?: 'body' | 'piece' | 'hole';
    /** Settings that the AI can change. The part is then made anew from them. */
    settings?: readonly Setting[];
    /**
     * Labels of the settings that the AI can't change, because that would undo what the owner cut or shaped by hand.
     */
    closed?: readonly string[];
  }[];
  selected: readonly string[];
  /** Starter figures, and the joints where they can be cut. */
  bodies: readonly { id: string; name: string; found: readonly string[] }[];
}

export interface PlanRequest {
  text: string;
  provider: string;
  model: string;
  rates: { in: number; out: number };
  /** How many dollars are left this month, as the page counts them. */
  left: number;
  context: HelperModel;
  jobId?: string;
}

interface Used {
  inTok: number;
  outTok: number;
  /** The AI model that answered. It may have replaced the requested one. */
  model?: string;
}

/**
 * `raw` is the AI's plan before it was checked. The page checks it again later, because the model may have changed by
 * then.
 */
export type PlanAnswer =
  ({ ok: true; plan: HelperPlan; raw?: RawPlan | null } & Used) | (Failure & Partial<Used>);

/** A starter figure and the joints where it can be cut. */
export interface Landmarks {
  id: string;
  name: string;
  found: string[];
}

export interface HelperCalls {
  plan(request: PlanRequest): PlanAnswer;
  landmarks(sid: string, base: number, targets: readonly string[]): Result<{ bodies: Landmarks[] }>;
  /** `ok` is false if no request with that id was running. */
  stop(jobId: string): { ok: boolean };
}
