import type { Socket } from 'node:net';
import { late } from './connection.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

export interface Reply {
  code: number;
  text: string;
}

interface Waiting {
  done(reply: Reply): void;
  fail(error: UserError): void;
}

const LAST_LINE = /(?:^|\r\n)(\d{3}) [^\r\n]*\r\n/;

/** Reads the replies of an FTP server. Each call of the returned function waits for the next one. */
export function lineReader(socket: Socket): (waitMs?: number) => Promise<Reply> {
  let text = '';
  let broken: UserError | null = null;
  const waiting: Waiting[] = [];

  function serve(): void {
    while (waiting.length) {
      const found = LAST_LINE.exec(text);
      if (!found) break;
      const end = found.index + found[0].length;
      const reply = text.slice(0, end).trimEnd().replaceAll('\r\n', '\n');
      text = text.slice(end);
      waiting.shift()!.done({ code: Number(found[1]), text: reply });
    }
    if (broken) for (const caller of waiting.splice(0)) caller.fail(broken);
  }
  function end(message: string): void {
    broken ??= new UserError(message);
    serve();
  }

  socket.setEncoding('latin1');
  socket.on('data', (piece: string) => {
    text += piece;
    serve();
    if (text.length <= LIM.reply) return;
    end('The printer sent something unexpected.');
    socket.destroy();
  });
  socket.on('error', () => end('The connection to the printer dropped.'));
  socket.on('close', () => end('The printer closed the connection.'));

  return (waitMs = LIM.requestMs) =>
    new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        waiting.splice(waiting.indexOf(caller), 1);
        reject(late());
      }, waitMs);
      const caller: Waiting = {
        done(reply) {
          clearTimeout(timer);
          resolve(reply);
        },
        fail(error) {
          clearTimeout(timer);
          reject(error);
        },
      };
      waiting.push(caller);
      serve();
    });
}
