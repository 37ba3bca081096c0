const LIST_OPEN = 120_000;

/** When the page may open a webcam: while one watches, and for a moment after its list was opened. */
export class Webcam {
  private watching = false;
  private listUntil = 0;

  watch(on: boolean): void {
    this.watching = on;
  }
  openList(): void {
    this.listUntil = Date.now() + LIST_OPEN;
  }
  /** The page that asked is gone. */
  close(): void {
    this.watching = false;
    this.listUntil = 0;
  }

  /** Pictures only, never a microphone. */
  allows(video: boolean, audio: boolean, platform = process.platform): boolean {
    if (platform === 'darwin' || !video || audio) return false;
    return this.watching || Date.now() < this.listUntil;
  }
}
