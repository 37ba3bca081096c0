/** The result of almost every call between the page and the back end: data, or a message for the owner. */
export type Result<T extends object = object> = ({ ok: true } & T) | Failure;

export interface Failure {
  ok: false;
  /** One sentence for the owner. Missing if there is nothing to say, as after a canceled dialog. */
  error?: string;
  stopped?: boolean;
  canceled?: boolean;
  busy?: boolean;
  budget?: boolean;
  needKey?: boolean;
  tooBig?: boolean;
  pending?: boolean;
  /** The short error code of an AI request. Never shown to the owner. */
  why?: string;
}

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

/** An object that came from outside. Check its members before use. */
export type Fields = Record<string, unknown>;

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
