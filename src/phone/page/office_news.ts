import type { OfficeApi } from '../../office/core/context.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FromPhone } from '../core/messages.js';
import { itemForPhone, officeForPhone } from '../core/snapshot.js';
import { answerPhone, troubleOf } from './requests.js';

const GATHER_MS = 900;

/** Keeps phones told of the office, and does what they ask. */
export function tellPhones(office: OfficeApi) {
  let open = false;
  let last = '';
  let timer: number | undefined;

  const snapshot = () => {
    office.rollMonth();
    return officeForPhone(office.S, office.IDS, office.A, troubleOf(soon));
  };

  /** Only while a phone is open: nobody would see it. */
  function soon(): void {
    if (!open) return;
    window.clearTimeout(timer);
    timer = window.setTimeout(() => {
      const state = snapshot();
      const text = JSON.stringify(state);
      if (text === last) return;
      last = text;
      void plm.phone.send(null, state, { ifActive: true });
    }, GATHER_MS);
  }

  function anew(): void {
    last = '';
    soon();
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
    if (msg.t !== 'get' && msg.t !== 'want') anew();
  }

  return {
    stateSoon: soon,
    /** A phone was opened, or the last one put away. */
    phonesOpen(now: boolean): void {
      const opened = now && !open;
      open = now;
      if (!open) window.clearTimeout(timer);
      if (opened) anew();
    },
    notify(item: InboxItem): void {
      const name = office.S.team[item.id]?.name || 'An agent';
      const title = `${name} ${item.error ? "couldn't finish" : 'finished'}`;
      const notice = { title, body: item.task.slice(0, 90), uid: item.uid };
      void plm.phone.send(
        null,
        { t: 'new', item: itemForPhone(item, office.S.team, 'middle', troubleOf(soon)) },
        { notice },
      );
      last = '';
    },
  };
}
