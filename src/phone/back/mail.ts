import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, list, text } from '../../base/core/read.js';
import { PHONE_MAIL } from '../core/data.js';

const MOST_WAITING = 100;
const MOST_ANSWERS = 200;
/** Total length of the answers kept for one phone, in characters. The oldest are dropped first. */
const LONGEST_ANSWERS = 2_000_000;

/** An encrypted message for a phone. It waits here until the relay has accepted it. */
export interface Outgoing {
  id: string;
  c: string;
  notice?: string;
  push?: 'file';
  /** Only useful while the phone is open, like a snapshot of the office. Not saved. */
  now?: true;
}

/** The messages that one phone hasn't got yet, and the answers that it was given. */
interface Mail {
  queue: Outgoing[];
  /**
   * Answers by the id of the phone's message. If an answer gets lost, the phone repeats its message and gets the same
   * answer.
   */
  answers: [re: string, answer: Outgoing][];
}

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/** Saves the messages to phones, so that they survive a restart. They are encrypted, so an ordinary file is safe. */
export class MailFile {
  private readonly rooms = new Map<string, Mail>();

  constructor(private readonly files: Files) {
    for (const [room, saved] of Object.entries(fields(files.readJSON(PHONE_MAIL, {})))) {
      const { queue, answers } = fields(saved);
      this.rooms.set(room, {
        queue: list(queue).flatMap(readOutgoing),
        answers: list(answers).flatMap((entry) => {
          const [re, answer] = list(entry);
          return readOutgoing(answer).map((sealed): [string, Outgoing] => [text(re), sealed]);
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
    // A new snapshot replaces the one that is waiting. Otherwise, snapshots would fill the queue and push out
    // results.
    const before = message.now ? mail.queue.filter(({ now }) => !now) : mail.queue;
    mail.queue = [...before, message].slice(-MOST_WAITING);
    if (re) mail.answers = newest([...mail.answers.filter(([id]) => id !== re), [re, message]]);
    if (!message.now) this.save();
  }

  remove(room: string, message: Outgoing): void {
    const mail = this.of(room);
    mail.queue = mail.queue.filter((waiting) => waiting !== message);
    if (!message.now) this.save();
  }

  forget(room: string): void {
    if (this.rooms.delete(room)) this.save();
  }

  private save(): void {
    const saved = [...this.rooms].map(([room, { queue, answers }]) => [
      room,
      { queue: queue.filter(({ now }) => !now), answers },
    ]);
    try {
      this.files.writeJSON(PHONE_MAIL, Object.fromEntries(saved));
    } catch {
      // The messages couldn't be saved. They are still sent, unless Pelmora is closed first.
    }
  }
}

function newest(answers: Mail['answers']): Mail['answers'] {
  let spaceLeft = LONGEST_ANSWERS;
  const from = answers.findLastIndex(([, { c }]) => (spaceLeft -= c.length) < 0) + 1;
  return answers.slice(Math.min(from, answers.length - 1)).slice(-MOST_ANSWERS);
}

function readOutgoing(saved: unknown): Outgoing[] {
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
