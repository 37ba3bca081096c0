/** What is the same in every printer: a hot nozzle and a file that takes its time. */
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
  /** 0 to 1. */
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

/** A small gray JPEG, as every camera here sends it. */
export const PICTURE = Buffer.from(
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABALDA4MChAODQ4SERATGCgaGBYWGDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1RV19iZ2hnPk1xeXBkeFxlZ2P/wAALCAABAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAAA//EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AN//Z',
  'base64',
);
