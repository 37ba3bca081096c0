import { statSync } from 'node:fs';
import type { TLSSocket } from 'node:tls';
import { openSocket, stopped, type ConnectionTarget } from './connection.js';
import type { Removing } from './driver.js';
import { lineReader, type Reply } from './ftp_replies.js';
import { LIM } from './limits.js';
import { Patience, sendFile } from './patience.js';
import { UserError } from './user_error.js';

export const LAN_USER = 'bblp';
export const WRONG_CODE = 'The printer said no: check the access code (on the printer: Settings > Network).';

interface Job {
  file: string;
  nameOnPrinter: string;
  onProgress: (done: number) => void;
  signal: AbortSignal;
}

interface Session {
  ask: (command: string, ...accepted: number[]) => Promise<Reply>;
  reply: (waitMs?: number) => Promise<Reply>;
  patience: Patience;
  /** The TLS session of the control connection, which a data connection has to resume. */
  ticket: () => Buffer | undefined;
  /** Data connections, to be closed when the work is done. */
  sockets: { destroy(): void }[];
}

/** Logs in to the printer's storage over implicit FTPS, does the work there and closes the connections. */
async function ftps(
  target: ConnectionTarget,
  port: number,
  code: string,
  signal: AbortSignal,
  work: (session: Session) => Promise<void>,
): Promise<void> {
  const control = (await openSocket(target, port, { secure: true, pin: target.pin, signal })) as TLSSocket;
  let ticket: Buffer | undefined = control.getSession();
  control.on('session', (fresh: Buffer) => (ticket = fresh));
  const patience = new Patience(signal);
  const reply = lineReader(control);
  const sockets: Session['sockets'] = [];
  const stop = () => [control, ...sockets].forEach((socket) => socket.destroy());
  patience.signal.addEventListener('abort', stop);

  async function ask(command: string, ...accepted: number[]): Promise<Reply> {
    patience.signal.throwIfAborted();
    control.write(`${command}\r\n`);
    const answer = await reply();
    patience.moved();
    if (accepted.includes(answer.code)) return answer;
    throw answer.code === 530 ? new UserError(WRONG_CODE) : refused(answer);
  }

  try {
    if ((await reply()).code !== 220) throw new UserError("The printer's file service didn't answer.");
    await ask(`USER ${LAN_USER}`, 331, 230);
    await ask(`PASS ${code}`, 230);
    await work({ ask, reply, patience, ticket: () => ticket, sockets });
    control.write('QUIT\r\n');
  } catch (error) {
    throw signal.aborted ? stopped() : patience.why(error);
  } finally {
    patience.end();
    sockets.forEach((socket) => socket.destroy());
    setTimeout(() => control.destroy(), 200);
  }
}

/** Puts a file into the printer's storage, and waits until the printer has confirmed all of it. */
export async function ftpsUpload(
  target: ConnectionTarget,
  port: number,
  code: string,
  { file, nameOnPrinter, onProgress, signal }: Job,
): Promise<void> {
  if (!/^[\w.-]{1,80}$/.test(nameOnPrinter)) throw new UserError('Bad file name.');
  await ftps(target, port, code, signal, async ({ ask, reply, patience, ticket, sockets }) => {
    for (const command of ['PBSZ 0', 'PROT P', 'TYPE I']) await ask(command, 200);
    const dataPort = portOf(await ask('PASV', 227));
    // Don't wait for this connection yet: the printer starts TLS on it only after it got the STOR command.
    const opening = openSocket(target, dataPort, {
      secure: true,
      pin: target.pin,
      session: ticket(),
      connectMs: 2 * LIM.requestMs,
      signal: patience.signal,
    });
    opening.catch(() => {});
    await ask(`STOR ${nameOnPrinter}`, 125, 150);
    let confirmation: Reply;
    try {
      const data = await opening;
      sockets.push(data);
      const closed = new Promise((resolve) => data.once('close', resolve));
      await sendFile(file, statSync(file).size, data, patience, onProgress);
      data.end();
      data.resume();
      await closed;
      confirmation = await reply(LIM.stallMs);
    } catch (error) {
      if (patience.signal.aborted || error instanceof UserError) throw error;
      // When a printer closes the data connection early, it says why on the control connection.
      confirmation = await reply(2000).catch(() => {
        throw new UserError('The connection to the printer dropped. Try again.', { code: 'NET' });
      });
      if (stored(confirmation)) throw unconfirmed();
    }
    if (!stored(confirmation)) throw refused(confirmation, unconfirmed());
  });
}

export function ftpsRemove(
  target: ConnectionTarget,
  port: number,
  code: string,
  { files, onRemoved, signal }: Removing,
): Promise<void> {
  return ftps(target, port, code, signal, async ({ ask }) => {
    for (const file of files) {
      await ask(`DELE ${file}`, 250, 550);
      onRemoved(file);
    }
  });
}

/** 226 means that the transfer is complete. Some printers answer 250 instead, the general code for success. */
const stored = ({ code }: Reply) => code === 226 || code === 250;
const unconfirmed = () => new UserError("The printer didn't confirm the file. Try again.");

function refused({ code }: Reply, otherwise = new UserError('The printer refused the file transfer.')) {
  return code === 452 || code === 552
    ? new UserError(
        "The printer's memory card is full. Delete old files on the printer, then send this one again.",
        { code: 'FULL' },
      )
    : otherwise;
}

/** Only the port in the reply is used. The IP address beside it could lead to any other machine. */
function portOf({ text }: Reply): number {
  const numbers = /(?:\d{1,3},){4}(\d{1,3}),(\d{1,3})/.exec(text);
  const port = numbers ? Number(numbers[1]) * 256 + Number(numbers[2]) : 0;
  if (port < 1 || port > 65_535) throw new UserError("The printer's file service answered oddly.");
  return port;
}
