/*
 * Sends the owner's feedback to the maker's server and turns the outcome into a Result with a
 * message to show. The form is reduced to known fields of limited size, then joined with a device
 * hash and the installation's token. That token is created in the vault on first use, before the
 * request is made, so it stays there even if the server can't be reached.
 */
import { createHash, randomBytes } from 'node:crypto';
import { readJsonBody } from '../../base/back/read_body.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number, text } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { deviceSecret } from './prefs.js';
import type { Vault } from './vault.js';

/** Posts JSON to the maker's server. The response is null if the server can't be reached. */
export type PostJson = (path: string, body: object, timeout: number) => Promise<Response | null>;

export function postTo(api: string): PostJson {
  return async (path, body, timeout) => {
    try {
      // The await matters: without it, a failed connection or a timeout would escape the catch. An
      // HTTP error status still returns a response.
      return await fetch(api + path, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(timeout),
      });
    } catch {
      return null;
    }
  };
}

function feedbackBody(form: unknown, version: string, device: string, token: string): object {
  const f = fields(form);
  // A rating of 0 or NaN becomes 1, and the limits below turn 7 into 5 and -3 into 1.
  const rating = Math.round(number(f.rating)) || 1;
  return {
    rating: Math.min(5, Math.max(1, rating)),
    text: text(f.text).slice(0, 2000),
    publish: f.publish === true,
    name: text(f.name).slice(0, 40),
    biz: text(f.biz).slice(0, 60),
    version,
    who: createHash('sha256').update(`pelmora feedback ${device}`).digest('hex').slice(0, 24),
    token,
  };
}

export async function sendFeedback(
  form: unknown,
  version: string,
  data: DataFolder,
  vault: Vault,
  post: PostJson,
): Promise<Result> {
  const body = feedbackBody(form, version, deviceSecret(data), installationToken(vault));
  const response = await post('/feedback', body, 15_000);
  if (!response)
    return { ok: false, error: "Couldn't reach the Pelmora server. Check your internet connection." };
  if (response.ok) return { ok: true };
  // An unreadable body must not hide the failure, so it leads to the general message.
  const message = fields(await readJsonBody(response, 10_000).catch(() => null)).error;
  return { ok: false, error: text(message) || "Couldn't send it right now. Try again later." };
}

/**
 * This installation's own credential for the maker's server, created when it is first needed. Empty if the vault can't
 * store it.
 */
export function installationToken(vault: Vault): string {
  // The ??= keeps a token that is already there when the update runs.
  if (!vault.read().installToken)
    vault.update((secrets) => (secrets.installToken ??= randomBytes(24).toString('base64url')));
  // Read back instead of returning the new value, so that a token the vault didn't keep is never
  // sent.
  return text(vault.read().installToken);
}
