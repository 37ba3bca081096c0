import { randomBytes } from 'node:crypto';
import { isRecord, type Fields } from '../../base/core/result.js';
import { fields } from '../../base/core/read.js';
import { late, openSocket, type ConnectionTarget } from './connection.js';
import { LAN_USER, WRONG_CODE } from './ftps.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

/** A packet of MQTT 3.1.1. This file implements only what the printers' message service needs. */
interface Packet {
  type: number;
  flags: number;
  body: Buffer;
}

const CONNACK = 2;
const PUBLISH = 3;
const SUBACK = 9;
const DISCONNECT = Buffer.from([0xe0, 0]);

function packet(first: number, ...pieces: Buffer[]): Buffer {
  const body = Buffer.concat(pieces);
  const length: number[] = [];
  let left = body.length;
  do {
    length.push((left & 127) | (left > 127 ? 128 : 0));
    left >>= 7;
  } while (left > 0);
  return Buffer.concat([Buffer.from([first, ...length]), body]);
}

function string(text: string): Buffer {
  const bytes = Buffer.from(text);
  const length = Buffer.alloc(2);
  length.writeUInt16BE(bytes.length);
  return Buffer.concat([length, bytes]);
}

/** Logs in with user name and password, asks for a clean session and allows 60 s of silence. */
export const mqttConnect = (id: string, user: string, password: string) =>
  packet(0x10, string('MQTT'), Buffer.from([4, 0xc2, 0, 60]), string(id), string(user), string(password));
export const mqttSubscribe = (id: number, topic: string) =>
  packet(0x82, Buffer.from([id >> 8, id & 255]), string(topic), Buffer.from([0]));
export const mqttPublish = (topic: string, payload: string) =>
  packet(0x30, string(topic), Buffer.from(payload));

const ODD = 'The printer sent something unexpected.';
const TOO_MUCH = 'The printer sent too much at once.';

/** Reads all complete packets. `rest` is the beginning of the next one. */
export function mqttParse(bytes: Buffer): { packets: Packet[]; rest: Buffer } {
  const packets: Packet[] = [];
  for (let rest = bytes; ;) {
    let length = 0;
    let at = 1;
    for (; ; at++) {
      if (at > 4) throw new UserError(ODD);
      if (at >= rest.length) return { packets, rest };
      length += (rest[at] & 127) << (7 * (at - 1));
      if (rest[at] < 128) break;
    }
    if (length > LIM.mqtt) throw new UserError(TOO_MUCH);
    const from = at + 1;
    if (rest.length < from + length) return { packets, rest };
    packets.push({ type: rest[0] >> 4, flags: rest[0] & 15, body: rest.subarray(from, from + length) });
    rest = rest.subarray(from + length);
  }
}

function message({ flags, body }: Packet): { topic: string; payload: string } {
  if (body.length < 2) throw new UserError(ODD);
  const end = 2 + body.readUInt16BE(0);
  return { topic: body.toString('utf8', 2, end), payload: body.toString('utf8', end + (flags & 6 ? 2 : 0)) };
}

/** The `print` member of a printer's report, which holds its status and its answers to commands. */
export type Report = Fields;

export interface Broker {
  publish: (message: object) => void;
  /** Waits for a report that passes the test, and returns it only this once. Null when none came in time. */
  report: (test: (print: Report) => boolean, waitMs: number) => Promise<Report | null>;
}

/** Runs one operation on a connection of its own to the printer's message service. */
export async function bambuMqtt<T>(
  target: ConnectionTarget,
  port: number,
  { code, serial }: { code: string; serial: string },
  operation: (broker: Broker) => Promise<T>,
): Promise<T> {
  const socket = await openSocket(target, port, { secure: true, pin: target.pin });
  const topic = `device/${serial}/report`;
  let waitingBytes: Buffer = Buffer.alloc(0);
  let packets: Packet[] = [];
  let reports: Report[] = [];
  let broken: UserError | null = null;
  /** The callbacks of everybody who waits for a packet or a report. All are called whenever something arrives. */
  const waits = new Set<() => void>();
  const look = () => [...waits].forEach((wait) => wait());

  function take(bytes: Buffer): void {
    waitingBytes = Buffer.concat([waitingBytes, bytes]);
    if (waitingBytes.length > 2 * LIM.mqtt) throw new UserError(TOO_MUCH);
    const parsed = mqttParse(waitingBytes);
    waitingBytes = parsed.rest;
    for (const received of parsed.packets) {
      if (received.type !== PUBLISH) packets.push(received);
      else {
        const { topic: sentTo, payload } = message(received);
        const print = sentTo === topic ? printOf(payload) : null;
        if (print) reports = [...reports, print].slice(-50);
      }
    }
  }
  socket.on('data', (bytes: Buffer) => {
    try {
      take(bytes);
    } catch (error) {
      broken = error instanceof UserError ? error : new UserError(ODD);
      socket.destroy();
    }
    look();
  });
  socket.on('close', () => {
    broken ??= new UserError('The printer closed the connection.', { code: 'NET' });
    look();
  });

  function until<R>(find: () => R | undefined, waitMs: number): Promise<R | null> {
    return new Promise((done, fail) => {
      const end = () => {
        clearTimeout(timer);
        waits.delete(wait);
      };
      const wait = () => {
        const found = find();
        if (found === undefined && !broken) return;
        end();
        if (found === undefined) fail(broken!);
        else done(found);
      };
      const timer = setTimeout(() => {
        end();
        done(null);
      }, waitMs);
      waits.add(wait);
      wait();
    });
  }
  async function answered(type: number): Promise<Packet> {
    const found = await until(() => packets.find((received) => received.type === type), LIM.requestMs);
    if (!found) throw late();
    packets = packets.filter((received) => received !== found);
    return found;
  }

  try {
    socket.write(mqttConnect(`plm_${randomBytes(6).toString('hex')}`, LAN_USER, code));
    const refusal = (await answered(CONNACK)).body[1];
    if (refusal === 4 || refusal === 5) throw new UserError(WRONG_CODE);
    if (refusal !== 0)
      throw new UserError("The printer didn't accept the connection. Is LAN mode turned on?");
    socket.write(mqttSubscribe(1, topic));
    if ((await answered(SUBACK)).body[2] >= 0x80)
      throw new UserError(
        "The printer didn't let Pelmora listen to it. Check the serial number (on the printer: Settings > Device).",
      );
    return await operation({
      publish(command) {
        socket.write(mqttPublish(`device/${serial}/request`, JSON.stringify(command)));
      },
      report: (test, waitMs) =>
        until(() => {
          const at = reports.findIndex(test);
          return at < 0 ? undefined : reports.splice(at, 1)[0];
        }, waitMs),
    });
  } finally {
    socket.end(DISCONNECT);
    setTimeout(() => socket.destroy(), 300);
  }
}

function printOf(payload: string): Report | null {
  try {
    const { print } = fields(JSON.parse(payload));
    return isRecord(print) ? print : null;
  } catch {
    return null;
  }
}
