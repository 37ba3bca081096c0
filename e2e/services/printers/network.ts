import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** The home network between Pelmora and a printer. It can fail in the ways that home networks do. */
export class Network {
  private readonly doors: Server[] = [];
  private readonly sockets = new Set<Socket>();
  private back: Promise<unknown> = Promise.resolve();
  /** Whether the printer's answers arrive a few bytes at a time. */
  inPieces = false;

  constructor(readonly address = '127.0.0.1') {}

  /** Opens a port that forwards to the service `behind` it. Returns the port's number. */
  async door(behind: Server, port = 0): Promise<number> {
    if (!behind.listening) {
      behind.listen(0, '127.0.0.1');
      await once(behind, 'listening');
    }
    const to = (behind.address() as AddressInfo).port;
    const door = createServer({ allowHalfOpen: true }, (outside) => {
      const inside = connect({ port: to, host: '127.0.0.1', allowHalfOpen: true });
      for (const socket of [outside, inside]) {
        this.sockets.add(socket);
        socket.on('error', () => {});
        socket.on('close', () => {
          this.sockets.delete(socket);
          (socket === outside ? inside : outside).destroy();
        });
      }
      void this.carry(outside, inside, false);
      void this.carry(inside, outside, true);
    });
    this.doors.push(door);
    door.listen(port, this.address);
    await once(door, 'listening');
    return (door.address() as AddressInfo).port;
  }

  private async carry(from: Socket, to: Socket, answers: boolean): Promise<void> {
    try {
      for await (const piece of from as AsyncIterable<Buffer>) {
        await this.back;
        const size = this.inPieces && answers && piece.length < 5000 ? 7 : piece.length;
        for (let at = 0; at < piece.length; at += size) {
          if (!to.write(piece.subarray(at, at + size))) await once(to, 'drain');
          if (size < piece.length) await wait(1);
        }
      }
      to.end();
    } catch {
      to.destroy();
    }
  }

  /** Interrupts the connection for a while. What is sent meanwhile arrives late. */
  dropFor(ms: number): void {
    this.back = wait(ms);
  }

  /** Ends all connections at once. */
  cut(): void {
    for (const socket of this.sockets) socket.resetAndDestroy();
  }

  async close(): Promise<void> {
    this.cut();
    await Promise.all(this.doors.splice(0).map((door) => new Promise((done) => door.close(done))));
  }
}
