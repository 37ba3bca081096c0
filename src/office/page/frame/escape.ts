import { topLayer } from './layers.js';

/** The dialogs that Escape closes, and the button it presses for them. The others see to it themselves. */
const ESC_CLOSE: Record<string, string> = {
  photoBox: 'phClose',
  agentEdit: 'cancelAgent',
  settings: 'cancelSet',
  studioBox: 'stuClose',
  licensesBox: 'closeLicenses',
  starterBox: 'stSkip',
  reviewBox: 'rvLater',
  pairBox: 'pairClose',
  rhBox: 'rhClose',
  fmBox: 'fmClose',
};

export function watchEscape(): void {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    const id = ESC_CLOSE[topLayer()?.id ?? ''];
    const button = id ? document.querySelector<HTMLButtonElement>(`#${id}`) : null;
    if (!button || button.disabled || !button.checkVisibility()) return;
    event.preventDefault();
    button.click();
  });
}
