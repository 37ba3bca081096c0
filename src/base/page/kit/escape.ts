import { topLayer } from './layers.js';

/** Marks the button that Escape presses while its dialog is on top. `on = false` removes the mark. */
export function onEscape<B extends HTMLElement>(button: B, on = true): B {
  button.toggleAttribute('data-escape', on);
  return button;
}

/**
 * Lets Escape press the last visible button marked `data-escape` in the top dialog. So a step inside a dialog (with a
 * back link, or a question's Cancel button) ends before the dialog closes. A dialog whose button is disabled or hidden
 * stays open. In a search field with text, Escape only clears the text, which the browser does itself.
 */
export function watchEscape(): void {
  // While somebody composes a Japanese or Chinese word, Enter picks its characters, so the page must ignore that key.
  window.addEventListener('keydown', (event) => event.isComposing && event.stopImmediatePropagation(), true);
  // Holding Enter presses a button only once: after the first press, the focus may be on the next button of a list.
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && event.repeat && event.target instanceof HTMLButtonElement)
      event.preventDefault();
  });
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    const at = event.target;
    if (at instanceof HTMLInputElement && at.type === 'search' && at.value) return;
    const marked = topLayer()?.querySelectorAll<HTMLButtonElement>('[data-escape]') ?? [];
    const button = [...marked].filter((candidate) => candidate.checkVisibility()).at(-1);
    if (!button) return;
    event.preventDefault();
    if (!button.disabled) button.click();
  });
}
