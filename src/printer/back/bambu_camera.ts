import type { Socket } from 'node:net';
import { openSocket, type ConnectionTarget } from './connection.js';
import { LAN_USER } from './ftps.js';
import type { Picture } from './http_call.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

const HEAD = 16;

function login(code: string): Buffer {
  const packet = Buffer.alloc(80);
  packet.writeUInt32LE(0x40, 0);
  packet.writeUInt32LE(0x3000, 4);
  packet.write(LAN_USER, 16, 32, 'ascii');
  packet.write(code, 48, 32, 'ascii');
  return packet;
}

/** Takes a picture with a camera that sends single pictures over the home network (`cam` in PRINTERS). */
export async function bambuCamera(target: ConnectionTarget, port: number, code: string): Promise<Picture> {
  const socket = await openSocket(target, port, { secure: true, pin: target.pin });
  const timer = setTimeout(
    () => socket.destroy(new UserError("The camera didn't send a picture. Is the camera turned on?")),
    10_000,
  );
  try {
    socket.write(login(code));
    return { mime: 'image/jpeg', bytes: await firstPicture(socket) };
  } catch (error) {
    throw error instanceof UserError ? error : new UserError('The camera connection dropped.');
  } finally {
    clearTimeout(timer);
    socket.destroy();
  }
}

async function firstPicture(socket: Socket): Promise<Buffer> {
  const odd = () => new UserError('The camera sent something unexpected.');
  let got = Buffer.alloc(0);
  for await (const piece of socket as AsyncIterable<Buffer>) {
    got = Buffer.concat([got, piece]);
    if (got.length < HEAD) continue;
    const length = got.readUInt32LE(0);
    if (length < 4 || length > LIM.image) throw odd();
    if (got.length < HEAD + length) continue;
    const picture = got.subarray(HEAD, HEAD + length);
    if (picture.toString('hex', 0, 2) !== 'ffd8' || picture.toString('hex', length - 2) !== 'ffd9')
      throw odd();
    return picture;
  }
  throw new UserError('The camera closed the connection. Check the access code.');
}
