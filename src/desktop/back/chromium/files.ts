import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { INBOX } from '../../core/messages.js';
import type { Cdp } from './cdp.js';

const TAKE = `function (message) { return ${INBOX}(message, this.files[0]); }`;

/** A folder in memory, for when the disk is full. */
const SPARE = '/dev/shm';

/**
 * Sends long messages to a page as a file, as if a person had chosen the file there. The browser then reads the file
 * itself, which is several times faster than its debugging pipe.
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
      // An interrupted run may have left its files.
      rmSync(this.#dir, { recursive: true, force: true });
      mkdirSync(this.#dir, { recursive: true, mode: 0o700 });
    } catch {
      // The disk is full. `bring` then uses SPARE.
    }
  }

  next(): number {
    return ++this.#last;
  }

  /** Sends a long message, which has already been announced to the page under this number. */
  async bring(id: number, parts: Uint8Array[], session: string, contextId?: number): Promise<void> {
    let path = join(this.#dir, String(id));
    try {
      await write(path, parts).catch(() => {
        path = join(SPARE, `pelmora-${randomUUID()}`);
        return write(path, parts);
      });
      await this.hand(path, id, session, contextId);
    } catch {
      // Tells the page that the message is lost. Otherwise later messages would wait for it forever.
      this.cdp.tell('Runtime.evaluate', { expression: `${INBOX}(${id})`, contextId }, session);
    } finally {
      await rm(path, { force: true });
    }
  }

  /** Passes a file to the page. Resolves when the page has read it, and rejects if the page is gone. */
  async hand(path: string, message: string | number, session: string, contextId?: number): Promise<void> {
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
        { objectId, functionDeclaration: TAKE, arguments: [{ value: message }], awaitPromise: true },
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
