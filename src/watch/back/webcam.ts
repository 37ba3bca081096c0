const LIST_OPEN_MS = 120_000;

/** Decides when the page may open a webcam: while one is used, and for two minutes after the list was opened. */
export class Webcam {
  private watching = false;
  private listUntil = 0;

  watch(on: boolean): void {
    this.watching = on;
  }
  openList(): void {
    this.listUntil = Date.now() + LIST_OPEN_MS;
  }
  /** Forbids webcams, because the page that used them is gone. */
  close(): void {
    this.watching = false;
    this.listUntil = 0;
  }

  /** Allows pictures only, never a microphone. */
  allows(video: boolean, audio: boolean, platform = process.platform): boolean {
    if (platform === 'darwin' || !video || audio) return false;
    return this.watching || Date.now() < this.listUntil;
  }
}
