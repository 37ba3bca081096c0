import { createServer, type TLSSocket } from 'node:tls';
import { fields, text } from '../../../src/base/core/read.js';
import type { Fields } from '../../../src/base/core/result.js';
import { ownCertificate, type Certificate } from './certificate.js';
import { fileService, type FileService } from './file_service.js';
import { live, Machine, PICTURE } from './machine.js';
import { messageService } from './message_service.js';
import { Network } from './network.js';

interface Options {
  address?: string;
  /** The ports of the file service, the messages and the camera. By default, free ports are used. */
  ports?: readonly [number, number, number];
  certificate?: Certificate;
  seconds?: number;
}

export interface BambuPrinter {
  address: string;
  ports: [number, number, number];
  code: string;
  serial: string;
  certificate: Certificate;
  machine: Machine;
  network: Network;
  card: FileService;
  /** Whether the printer lets other applications start and stop prints. */
  developerMode: boolean;
  /** "deaf" ignores commands. "silent" obeys them but doesn't answer. */
  mute: 'deaf' | 'silent' | null;
  camera: { on: boolean; picture: Buffer };
  /** How long the printer still reports that it is idle after a start, in milliseconds. */
  silence: number;
  /** All commands that the printer has received. */
  heard: Fields[];
  /** Called when the printer is asked for its full state, before it answers. */
  whenAsked: () => void;
  close(): Promise<void>;
}

const USER = 'bblp';
const WORDS = {
  idle: 'IDLE',
  printing: 'RUNNING',
  paused: 'PAUSE',
  done: 'FINISH',
  cancelled: 'FAILED',
  fault: 'FAILED',
};

/**
 * Stands in for a Bambu Lab printer in LAN mode. Like the P1 series, it reports only what has changed, unless it is
 * asked for its full state.
 */
export async function startBambu(options: Options = {}): Promise<BambuPrinter> {
  const {
    address = '127.0.0.1',
    ports = [0, 0, 0],
    seconds,
    certificate = ownCertificate('01P00A2B3C4D5E6'),
  } = options;
  const login = { user: USER, code: '12345678', serial: '01P00A2B3C4D5E6' };
  const network = new Network(address);
  const machine = new Machine(seconds);
  const card = fileService(certificate, login, network);

  const messages = messageService(certificate, login, (request) => {
    printer.heard.push(request);
    if (fields(request.pushing).command === 'pushall') {
      printer.whenAsked();
      return messages.report(everything());
    }
    const print = fields(request.print);
    if (printer.mute === 'deaf') return;
    if (!printer.developerMode)
      return messages.report({
        ...print,
        result: 'failed',
        reason: 'mqtt message verify failed',
        err_code: 84033543,
      });
    if (!printer.mute) messages.report({ ...print, result: 'SUCCESS' });
    const name = /^ftp:\/\/\/([^/]+)$/.exec(text(print.url))?.[1] ?? '';
    // The command has been confirmed even if the print can't start, because the file is missing or the printer is busy.
    if (
      print.command === 'project_file' &&
      card.files.get(name)?.includes(text(print.param)) &&
      !machine.busy &&
      !begins
    )
      begin(text(print.subtask_name));
    else if (print.command === 'stop' && (machine.busy || begins)) {
      clearTimeout(begins);
      begins = undefined;
      if (machine.busy) machine.end('cancelled');
    } else return;
    messages.report({ gcode_state: WORDS[machine.state], command: 'push_status', msg: 1 });
  });
  let begins: NodeJS.Timeout | undefined;
  function begin(file: string): void {
    begins = setTimeout(() => {
      begins = undefined;
      machine.start(file);
      if (printer.mute) messages.report({ gcode_state: 'SLICING' });
    }, printer.silence);
  }
  const everything = () => ({
    command: 'push_status',
    msg: 0,
    gcode_state: WORDS[machine.state],
    mc_percent: Math.floor(machine.progress * 100),
    mc_remaining_time: machine.busy ? Math.round(machine.secondsLeft / 60) : 0,
    subtask_name: machine.file ?? '',
    nozzle_temper: machine.hot ? 220 : 24.5,
    nozzle_target_temper: machine.hot ? 220 : 0,
    bed_temper: machine.hot ? 55 : 23.9,
    bed_target_temper: machine.hot ? 55 : 0,
    layer_num: Math.floor(machine.progress * 100),
    total_layer_num: 100,
    print_error: machine.state === 'cancelled' ? 0x0300400c : 0,
  });
  const changes = setInterval(() => messages.report({ wifi_signal: '-48dBm', msg: 1 }), 200);

  const camera = createServer(certificate, (socket) => show(socket, login.code, printer.camera));
  const printer: BambuPrinter = {
    address,
    ports: [
      await network.door(card.server, ports[0]),
      await network.door(messages.server, ports[1]),
      await network.door(camera, ports[2]),
    ],
    code: login.code,
    serial: login.serial,
    certificate,
    machine,
    network,
    card,
    developerMode: true,
    mute: null,
    silence: 0,
    camera: { on: true, picture: PICTURE },
    heard: [],
    whenAsked() {},
    async close() {
      clearInterval(changes);
      await network.close();
      for (const server of [card.server, messages.server, camera]) server.close();
    },
  };
  return printer;
}

/** Sends a camera picture. If the access code is wrong, the connection is closed without an answer. */
function show(socket: TLSSocket, code: string, camera: BambuPrinter['camera']): void {
  socket.on('error', () => {});
  socket.once('data', async (asked: Buffer) => {
    const word = (at: number) => asked.toString('latin1', at, at + 32).replace(/\0+$/, '');
    const right = asked.length === 80 && asked.readUInt32LE(0) === 0x40 && asked.readUInt32LE(4) === 0x3000;
    if (!right || word(16) !== USER || word(48) !== code) return void socket.destroy();
    const head = Buffer.alloc(16);
    const picture = await live(camera.picture);
    head.writeUInt32LE(picture.length);
    if (camera.on) socket.write(Buffer.concat([head, picture]));
  });
}
