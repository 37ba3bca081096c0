import sharp from 'sharp';

/** The state that all stand-in printers have: which file they print, and how much of it is done. */
export class Machine {
  file: string | null = null;
  state: 'idle' | 'printing' | 'paused' | 'done' | 'cancelled' | 'fault' = 'idle';
  private began = 0;
  private done = 0;

  constructor(private readonly seconds = 600) {}

  get busy(): boolean {
    this.look();
    return this.state === 'printing' || this.state === 'paused';
  }
  /** The finished share of the print, from 0 to 1. */
  get progress(): number {
    this.look();
    return this.done;
  }
  get secondsLeft(): number {
    return this.seconds * (1 - this.progress);
  }
  get hot(): boolean {
    return this.busy;
  }

  start(file: string, done = 0): void {
    Object.assign(this, { file, state: 'printing', done, began: Date.now() - done * this.seconds * 1000 });
  }
  end(how: 'paused' | 'cancelled' | 'fault' | 'done'): void {
    this.look();
    this.state = how;
    if (how === 'done') this.done = 1;
  }

  private look(): void {
    if (this.state !== 'printing') return;
    this.done = Math.min(1, (Date.now() - this.began) / this.seconds / 1000);
    if (this.done === 1) this.state = 'done';
  }
}

/** The default camera picture: something orange on a plate. */
export const PICTURE = await sharp(
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="640" height="480">
    <rect width="640" height="480" fill="#3b4350"/><path d="M60 400 580 400 640 480 0 480z" fill="#1c2128"/>
    <path d="M250 410c-40-60-20-130 20-170h100c40 40 60 110 20 170z" fill="#e07b2c"/>
    <path d="M262 300h116v8H254z" fill="#c3641c"/><path d="M280 110h80v70l-30 40h-20l-30-40z" fill="#aab3c0"/>
    <path d="M0 90h640v22H0z" fill="#77808e"/></svg>`),
)
  .jpeg({ quality: 80 })
  .toBuffer();

let taken = 0;

/** Returns the picture with the nozzle in a new place, because a real camera never sends the same picture twice. */
export function live(picture: Buffer): Promise<Buffer> {
  const nozzle = { width: 16, height: 24, channels: 3, background: '#aab3c0' } as const;
  const left = 20 + ((taken++ * 37) % 250);
  return sharp(picture)
    .composite([{ input: { create: nozzle }, left, top: 4 }])
    .jpeg({ quality: 90 })
    .toBuffer();
}
