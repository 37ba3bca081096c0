import { topLayer } from './layers.js';

/** Escape presses this button while its dialog is on top, or no longer does. */
export function onEscape<B extends HTMLElement>(button: B, on = true): B {
  button.toggleAttribute('data-escape', on);
  return button;
}

/**
 * Escape presses the last button marked `data-escape` that can be seen in the top dialog. So a step inside a dialog
 * (a back link, a question's Cancel) goes back before the dialog closes, and a dialog whose button is disabled or
 * hidden stays open. A search field with words in it is emptied first, which the browser does itself.
 */
export function watchEscape(): void {
  // While a Japanese or Chinese word is put together, Enter picks its characters: that is no answer to the page yet.
  window.addEventListener('keydown', (event) => event.isComposing && event.stopImmediatePropagation(), true);
  // A held Enter presses once: after the first press the focus may be on the next button of a list.
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && event.repeat && event.target instanceof HTMLButtonElement)
      event.preventDefault();
  });
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    const at = event.target;
    if (at instanceof HTMLInputElement && at.type === 'search' && at.value) return;
    const marked = topLayer()?.querySelectorAll<HTMLButtonElement>('[data-escape]') ?? [];
    const button = [...marked].filter((one) => one.checkVisibility()).at(-1);
    if (!button) return;
    event.preventDefault();
    if (!button.disabled) button.click();
  });
}
