import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { INBOX } from '../../core/messages.js';
import type { Cdp } from './cdp.js';

const TAKE = `function (said) { return ${INBOX}(said, this.files[0]); }`;

/** Memory that looks like a folder, for a disk that is full. */
const SPARE = '/dev/shm';

/**
 * Brings what is long to a page as if a person had chosen a file there: the browser then reads it itself, several
 * times faster than through its debugging pipe.
 */
export class Files {
  readonly #dir: string;
  #last = 0;

  constructor(
    private readonly cdp: Cdp,
    profile: string,
  ) {
    this.#dir = join(profile, 'messages');
    try {
      // A run that was cut off left its own.
      rmSync(this.#dir, { recursive: true, force: true });
      mkdirSync(this.#dir, { recursive: true, mode: 0o700 });
    } catch {
      // a full disk: there is somewhere else
    }
  }

  next(): number {
    return ++this.#last;
  }

  /** A long message, which the page has been told of under this number. */
  async bring(id: number, parts: Uint8Array[], session: string, contextId?: number): Promise<void> {
    let path = join(this.#dir, String(id));
    try {
      await write(path, parts).catch(() => {
        path = join(SPARE, `pelmora-${randomUUID()}`);
        return write(path, parts);
      });
      await this.hand(path, id, session, contextId);
    } catch {
      // What comes after it must not wait for it.
      this.cdp.tell('Runtime.evaluate', { expression: `${INBOX}(${id})`, contextId }, session);
    } finally {
      await rm(path, { force: true });
    }
  }

  /** Settles when the page has read the file, and fails when the page is gone. */
  async hand(path: string, said: string | number, session: string, contextId?: number): Promise<void> {
    const { result } = await this.cdp.call<{ result: { objectId: string } }>(
      'Runtime.evaluate',
      { expression: `Object.assign(document.createElement('input'), { type: 'file' })`, contextId },
      session,
    );
    const { objectId } = result;
    try {
      await this.cdp.call('DOM.setFileInputFiles', { objectId, files: [path] }, session);
      await this.cdp.call(
        'Runtime.callFunctionOn',
        { objectId, functionDeclaration: TAKE, arguments: [{ value: said }], awaitPromise: true },
        session,
      );
    } finally {
      this.cdp.tell('Runtime.releaseObject', { objectId }, session);
    }
  }
}

async function write(path: string, parts: Uint8Array[]): Promise<void> {
  const file = await open(path, 'wx', 0o600);
  try {
    for (const part of parts) await file.writeFile(part);
  } catch (e) {
    await rm(path, { force: true });
    throw e;
  } finally {
    await file.close();
  }
}
