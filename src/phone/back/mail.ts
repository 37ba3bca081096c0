import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, list, text } from '../../base/core/read.js';
import { PHONE_MAIL } from '../core/data.js';

const MOST_WAITING = 100;
const MOST_ANSWERS = 200;
/** Letters of one phone's answers: the newest are kept. */
const LONGEST_ANSWERS = 2_000_000;

/** A sealed message on its way to the relay. */
export interface Outgoing {
  id: string;
  c: string;
  notice?: string;
  push?: 'file';
  /** Of no use to a phone that is opened later. */
  now?: true;
}

/** What one phone is still to get, and what it was answered. */
interface Mail {
  queue: Outgoing[];
  /** By the id of the phone's message: whoever asks again, because the answer got lost, gets the same one. */
  answers: [re: string, answer: Outgoing][];
}

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/** The phones' mail outlasts a restart. All of it is sealed, so it can lie in a plain file. */
export class MailFile {
  private readonly rooms = new Map<string, Mail>();

  constructor(private readonly files: Files) {
    for (const [room, saved] of Object.entries(fields(files.readJSON(PHONE_MAIL, {})))) {
      const { queue, answers } = fields(saved);
      this.rooms.set(room, {
        queue: list(queue).flatMap(outgoing),
        answers: list(answers).flatMap((one) => {
          const [re, answer] = list(one);
          return outgoing(answer).map((sealed): [string, Outgoing] => [text(re), sealed]);
        }),
      });
    }
  }

  of(room: string): Mail {
    let mail = this.rooms.get(room);
    if (!mail) this.rooms.set(room, (mail = { queue: [], answers: [] }));
    return mail;
  }

  add(room: string, message: Outgoing, re?: string): void {
    const mail = this.of(room);
    // Only the newest look at the office counts: a heap of them would push out results and answers.
    const before = message.now ? mail.queue.filter(({ now }) => !now) : mail.queue;
    mail.queue = [...before, message].slice(-MOST_WAITING);
    if (re) mail.answers = newest([...mail.answers.filter(([one]) => one !== re), [re, message]]);
    if (!message.now) this.save();
  }

  taken(room: string, message: Outgoing): void {
    const mail = this.of(room);
    mail.queue = mail.queue.filter((one) => one !== message);
    if (!message.now) this.save();
  }

  forget(room: string): void {
    if (this.rooms.delete(room)) this.save();
  }

  private save(): void {
    const kept = [...this.rooms].map(([room, { queue, answers }]) => [
      room,
      { queue: queue.filter(({ now }) => !now), answers },
    ]);
    try {
      this.files.writeJSON(PHONE_MAIL, Object.fromEntries(kept));
    } catch {
      // It waits here until Pelmora ends.
    }
  }
}

function newest(answers: Mail['answers']): Mail['answers'] {
  let room = LONGEST_ANSWERS;
  const from = answers.findLastIndex(([, { c }]) => (room -= c.length) < 0) + 1;
  return answers.slice(Math.min(from, answers.length - 1)).slice(-MOST_ANSWERS);
}

function outgoing(saved: unknown): Outgoing[] {
  const { id, c, notice, push } = fields(saved);
  if (!text(id) || !text(c)) return [];
  return [
    {
      id: text(id),
      c: text(c),
      ...(text(notice) && { notice: text(notice) }),
      ...(push === 'file' && { push }),
    },
  ];
}
