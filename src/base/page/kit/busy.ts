/**
 * Keeps a button busy until the work that its click began has ended: it turns its sign and takes no second click.
 */
export function busyWhile(button: HTMLElement, work: () => unknown): void {
  if (button.ariaBusy === 'true') return;
  const running = work();
  if (!(running instanceof Promise)) return;
  button.ariaBusy = 'true';
  void running.catch((error: unknown) => reportError(error)).finally(() => (button.ariaBusy = null));
}
