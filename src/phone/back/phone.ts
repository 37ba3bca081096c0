import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { makerApi } from '../../base/back/maker.js';
import { failure } from '../../base/back/plain_errors.js';
import { SITE } from '../../base/core/maker.js';
import { text } from '../../base/core/read.js';
import { isRecord, type Fields, type Result } from '../../base/core/result.js';
import { PHONE, PHONE_FILE } from '../core/channels.js';
import type { PhoneNotice } from '../core/messages.js';
import { offerPhones, type Message } from './offer.js';
import { Files } from './files.js';
import { Outbox } from './outbox.js';
import { Pairing } from './pairing.js';
import { Polling } from './polling.js';
import { MailFile } from './mail.js';
import { openRelay } from './relay.js';
import { Rooms, type PhoneVault } from './rooms.js';
import { answerSends } from './send_jobs.js';

const LONGEST_MESSAGE = 3_000_000;

interface PhoneContext extends ModuleContext {
  vault: PhoneVault;
  /** This installation's credential at the maker's server. Empty if it can't be saved. */
  account: () => string;
  /** False once the office's window is closed. */
  windowOpen: () => boolean;
}

/**
 * Connects phones to the office's page by way of the relay. docs/phone.md describes the protocol.
 *
 * Words in this folder:
 * - relay: the maker's server, where this computer and its phones leave encrypted messages for each other
 * - room: the relay's mailbox for one phone. Its id also identifies the phone.
 * - claim: what a phone sends after it has scanned the QR code
 * - held phone: one that has scanned the code, but whose four digits the owner hasn't confirmed yet
 * - live phone: one that is paired and confirmed. Only live phones get messages.
 * - sealed: encrypted for one phone
 */
export function registerPhones(ctx: PhoneContext): void {
  const relay = openRelay(makerApi(ctx.app.packaged));
  const rooms = new Rooms(ctx.vault, relay, new MailFile(ctx), (phones) => ctx.toWin(PHONE.onStatus, phones));
  const outbox = new Outbox(rooms);
  const files = new Files(rooms, outbox, (report) => ctx.toWin(PHONE_FILE, report));
  const pairing = new Pairing(rooms, relay, SITE, ctx.account);
  // While the page isn't ready, messages from phones stay on the relay.
  let pageReady = false;
  ctx.onPageReset(() => {
    pageReady = false;
    for (const [, state] of rooms.allStates()) state.asked.clear();
  });
  const polling = new Polling(rooms, outbox, pairing, {
    ready: () => pageReady && ctx.windowOpen(),
    office: (room, msg) => ctx.toWin(PHONE.onMessage, { room, msg }),
    file: (room, message) => files.reply(room, message),
  });

  async function resultOf<T extends object>(work: () => Promise<T | void> | void): Promise<Result<T>> {
    try {
      return { ok: true, ...((await work()) as T) };
    } catch (error) {
      return failure(ctx.log, 'phone link', error);
    }
  }

  answerPage(ctx, PHONE, {
    list: () => rooms.list(),
    ready() {
      pageReady = true;
      polling.kick();
      return true;
    },
    pair: () =>
      resultOf(async () => {
        const code = await pairing.pair();
        polling.start();
        return code;
      }),
    confirm: (room) => resultOf(() => pairing.confirm(text(room)).then(() => polling.kick())),
    cancel: (room) => resultOf(() => (text(room) ? pairing.cancel(text(room)) : undefined)),
    unpair: (room) => resultOf(() => pairing.unpair(text(room))),
    rename(room, name) {
      pairing.rename(text(room), text(name));
      return rooms.list();
    },
    send(room, message, options) {
      if (!isRecord(message) || typeof message.t !== 'string') return false;
      if (JSON.stringify(message).length > LONGEST_MESSAGE) return false;
      const { ifActive, notice }: Fields = isRecord(options) ? options : {};
      outbox.send(text(room) || null, message as Message, {
        ifActive: ifActive === true,
        notice: isRecord(notice) ? (notice as unknown as PhoneNotice) : undefined,
      });
      return true;
    },
  });
  answerSends(ctx, rooms, files);
  offerPhones(outbox);
  polling.start();
  ctx.app.onWillQuit(() => polling.stop());
}
