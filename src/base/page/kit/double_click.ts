/** The button under the pointer when a row of quick clicks began, with its words: it may be drawn anew as another one. */
let first: { button: Element | null; words: string } = { button: null, words: '' };

function buttonAt({ target }: Event): typeof first {
  const button = (target as Element).closest('button, a');
  return { button, words: button?.textContent ?? '' };
}

function isAnother(event: Event): boolean {
  const { button, words } = buttonAt(event);
  return button !== first.button || words !== first.words;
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
      // Where the button was, it would begin another field or select text.
      else if (first.button && isAnother(event)) event.preventDefault();
    },
    true,
  );
  addEventListener(
    'click',
    (event) => {
      if (event.detail < 2 || !buttonAt(event).button || !isAnother(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
