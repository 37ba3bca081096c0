/** The button under the pointer when a row of quick clicks began, with its words: it may be drawn anew as another one. */
let first: { button: Element | null; words: string } = { button: null, words: '' };

function buttonAt({ target }: Event): typeof first {
  const button = (target as Element).closest('button, a');
  return { button, words: button?.textContent ?? '' };
}

/**
 * Some people double-click everything. Their second click would press what the first one has just brought up: "Send and
 * print" where "Next: send it" was.
 */
export function watchDoubleClicks(): void {
  addEventListener(
    'mousedown',
    (event) => {
      if (event.detail < 2) first = buttonAt(event);
      // It would take the focus from what the first click has brought up, or select text where the button was.
      else if (first.button) event.preventDefault();
    },
    true,
  );
  addEventListener(
    'click',
    (event) => {
      if (event.detail < 2) return;
      const { button, words } = buttonAt(event);
      if (button === first.button && words === first.words) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
