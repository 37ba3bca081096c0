import type { OfficeApi } from '../../office/core/context.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FromPhone } from '../core/messages.js';
import { itemForPhone, officeForPhone } from '../core/snapshot.js';
import { answerPhone, troubleOf } from './requests.js';

const GATHER_MS = 900;

/** Sends phones the state of the office, and answers their requests. */
export function tellPhones(office: OfficeApi) {
  let isPhoneOpen = false;
  let last = '';
  let timer: number | undefined;

  const snapshot = () => {
    office.rollMonth();
    return officeForPhone(office.S, office.IDS, office.A, troubleOf(sendSoon));
  };

  /** Sends the state of the office shortly, but only if a phone is open to show it. */
  function sendSoon(): void {
    if (!isPhoneOpen) return;
    window.clearTimeout(timer);
    timer = window.setTimeout(() => {
      const state = snapshot();
      const text = JSON.stringify(state);
      if (text === last) return;
      last = text;
      void plm.phone.send(null, state, { ifActive: true });
    }, GATHER_MS);
  }

  function sendAgain(): void {
    last = '';
    sendSoon();
  }

  plm.phone.onMessage(({ room, msg }: { room: string; msg: FromPhone }) => {
    void answer(room, msg);
  });

  async function answer(room: string, msg: FromPhone): Promise<void> {
    if (msg.t === 'hello') {
      last = '';
      await plm.phone.send(room, snapshot());
      return;
    }
    const reply = await answerPhone(office, room, msg).catch((error: unknown) => {
      reportError(error);
      return { t: 'ack', ok: false, error: 'Something went wrong. Try again.', re: msg.i } as const;
    });
    if (!reply) return;
    await plm.phone.send(room, reply);
    if (msg.t !== 'get' && msg.t !== 'want') sendAgain();
  }

  return {
    stateSoon: sendSoon,
    /** `now`: whether Pelmora is open on any phone. */
    phonesOpen(now: boolean): void {
      const opened = now && !isPhoneOpen;
      isPhoneOpen = now;
      if (!isPhoneOpen) window.clearTimeout(timer);
      if (opened) sendAgain();
    },
    notify(item: InboxItem): void {
      const name = office.S.team[item.id]?.name || 'An agent';
      const title = `${name} ${item.error ? "couldn't finish" : 'finished'}`;
      const notice = { title, body: item.task.slice(0, 90), uid: item.uid };
      void plm.phone.send(
        null,
        { t: 'new', item: itemForPhone(item, office.S.team, 'middle', troubleOf(sendSoon)) },
        { notice },
      );
      last = '';
    },
  };
}
