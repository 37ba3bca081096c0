/** What almost every call between the page and the back end answers: its fields, or one sentence for the owner. */
export type Result<T extends object = object> = ({ ok: true } & T) | Failure;

export interface Failure {
  ok: false;
  /** One sentence for the owner. Missing when there is nothing to say, as after a cancelled dialog. */
  error?: string;
  stopped?: boolean;
  canceled?: boolean;
  busy?: boolean;
  budget?: boolean;
  needKey?: boolean;
  tooBig?: boolean;
  pending?: boolean;
  /** The short failure word of an AI request; never shown. */
  why?: string;
}

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

/** A value that came from outside: check it before use. */
export type Fields = Record<string, unknown>;

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
