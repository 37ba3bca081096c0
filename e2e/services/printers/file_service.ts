import { createServer, type Server, type Socket } from 'node:net';
import { createSecureContext, TLSSocket, type SecureContext } from 'node:tls';
import type { Certificate } from './certificate.js';
import type { Network } from './network.js';

export interface FileService {
  server: Server;
  files: Map<string, Buffer>;
  /** Whether the memory card is full. */
  full: boolean;
  /** The FTP status code with which the printer confirms a file. */
  confirms: 226 | 250;
}

/**
 * Implicit FTPS with the peculiarities of real printers: the data connection starts TLS only after STOR, must resume
 * the TLS session of the control connection, and is announced with a wrong IP address.
 */
export function fileService(
  { key, cert }: Certificate,
  { user, code }: { user: string; code: string },
  network: Network,
): FileService {
  const context = createSecureContext({ key, cert, sessionIdContext: 'files' });
  /** Files that were cut off because the card was full. */
  const cut = new Set<string>();
  const service: FileService = {
    files: new Map(),
    full: false,
    confirms: 226,
    server: createServer((socket) => {
      const control = secure(socket, context);
      const say = (line: string) => control.writable && control.write(`${line}\r\n`);
      const state = { user: '', in: false, data: null as Promise<Socket> | null };
      let text = '';
      say('220-Welcome\r\n220 ready');
      control.on('data', (piece: Buffer) => {
        text += piece.toString('latin1');
        for (let end = text.indexOf('\r\n'); end >= 0; end = text.indexOf('\r\n')) {
          const [, word, rest] = /^(\w+) ?(.*)$/.exec(text.slice(0, end)) ?? [];
          text = text.slice(end + 2);
          void obey(word?.toUpperCase(), rest);
        }
      });

      async function obey(word: string | undefined, rest: string): Promise<void> {
        if (word === 'USER') {
          state.user = rest;
          say('331 Password required');
        } else if (word === 'PASS') {
          state.in = state.user === user && rest === code;
          say(state.in ? '230 Logged in' : '530 Login incorrect');
        } else if (word === 'QUIT') control.end('221 Goodbye\r\n');
        else if (!state.in) say('530 Log in first');
        else if (['PBSZ', 'PROT', 'TYPE'].includes(word!)) say('200 fine');
        else if (word === 'PASV') {
          const inside = createServer();
          const port = await network.door(inside);
          state.data = new Promise((done) => {
            inside.once('connection', (data) => {
              done(data);
              inside.close();
            });
          });
          say(`227 Entering Passive Mode (10,0,0,9,${port >> 8},${port & 255}).`);
        } else if (word === 'STOR' && state.data) {
          say(`150 Opening BINARY mode data connection for ${rest}`);
          store(rest, secure(await state.data, context));
          state.data = null;
        } else if (word === 'DELE') {
          const existed = service.files.delete(rest);
          if (existed && !cut.delete(rest)) service.full = false;
          say(existed ? '250 Gone' : '550 No such file');
        } else say('502 Not here');
      }

      function store(name: string, data: TLSSocket): void {
        const pieces: Buffer[] = [];
        service.files.set(name, Buffer.alloc(0));
        data.on('secure', () => {
          if (data.isSessionReused()) return;
          say('522 SSL connection failed; session reuse required');
          data.destroy();
        });
        data.on('data', (piece: Buffer) => {
          pieces.push(piece);
          if (!service.full) return;
          cut.add(name);
          say('552 Exceeded storage allocation');
          data.destroy();
        });
        data.on('end', () => data.end());
        // An interrupted upload is confirmed as well, and the received part is kept.
        data.on('close', () => {
          if (service.full || !pieces.length) return;
          if (service.files.has(name)) service.files.set(name, Buffer.concat(pieces));
          say(`${service.confirms} Transfer complete`);
        });
      }
    }),
  };
  return service;
}

function secure(socket: Socket, secureContext: SecureContext): TLSSocket {
  return new TLSSocket(socket, { isServer: true, secureContext }).on('error', () => {});
}
