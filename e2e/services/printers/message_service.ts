import { createServer, type Server, type TLSSocket } from 'node:tls';
import type { Fields } from '../../../src/base/core/result.js';
import type { Certificate } from './certificate.js';

export interface MessageService {
  server: Server;
  /** Sends a report to all connected clients. */
  report(print: Fields): void;
}

/**
 * An MQTT 3.1.1 broker for one printer. Clients with the access code can subscribe to its reports and send requests.
 */
export function messageService(
  { key, cert }: Certificate,
  { user, code, serial }: { user: string; code: string; serial: string },
  hear: (request: Fields) => void,
): MessageService {
  const listening = new Set<TLSSocket>();
  const server = createServer({ key, cert }, (socket) => {
    let bytes = Buffer.alloc(0);
    let known = false;
    socket.on('error', () => {});
    socket.on('close', () => listening.delete(socket));
    socket.on('data', (piece: Buffer) => {
      bytes = Buffer.concat([bytes, piece]);
      for (let found = packetOf(bytes); found; found = packetOf(bytes)) {
        bytes = bytes.subarray(found.length);
        take(found.first, found.body);
      }
    });

    function take(first: number, body: Buffer): void {
      const texts = textsFrom(body);
      if (first === 0x10) {
        const [protocol] = texts(0, 1);
        const [, name, password] = texts(10, 3);
        if (protocol !== 'MQTT' || body[6] !== 4 || body[7] !== 0xc2) return void socket.destroy();
        known = name === user && password === code;
        socket.write(Buffer.from([0x20, 2, 0, known ? 0 : 5]));
        if (!known) socket.end();
      } else if (!known || first === 0xe0) socket.end();
      else if (first === 0x82) {
        const isOwnTopic = texts(2, 1)[0] === `device/${serial}/report`;
        socket.write(Buffer.from([0x90, 3, body[0], body[1], isOwnTopic ? 0 : 0x80]));
        if (isOwnTopic) listening.add(socket);
      } else if (first === 0x30 && texts(0, 1)[0] === `device/${serial}/request`)
        hear(JSON.parse(body.toString('utf8', 2 + body.readUInt16BE(0))) as Fields);
    }
  });
  return {
    server,
    report(print) {
      const topic = Buffer.from(`device/${serial}/report`);
      const payload = Buffer.from(JSON.stringify({ print }));
      const size = 2 + topic.length + payload.length;
      const head = Buffer.from([0x30, (size & 127) | 128, size >> 7, topic.length >> 8, topic.length & 255]);
      for (const socket of listening) socket.write(Buffer.concat([head, topic, payload]));
    },
  };
}

function packetOf(bytes: Buffer): { first: number; body: Buffer; length: number } | null {
  let size = 0;
  for (let at = 1; at < bytes.length; at++) {
    size += (bytes[at] & 127) << (7 * (at - 1));
    if (bytes[at] >= 128) continue;
    const length = at + 1 + size;
    return bytes.length < length ? null : { first: bytes[0], body: bytes.subarray(at + 1, length), length };
  }
  return null;
}

const textsFrom = (body: Buffer) => (at: number, count: number) =>
  Array.from({ length: count }, () => {
    const end = at + 2 + body.readUInt16BE(at);
    const text = body.toString('utf8', at + 2, end);
    at = end;
    return text;
  });
