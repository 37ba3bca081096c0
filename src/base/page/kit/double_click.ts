/** The button under the pointer when a row of quick clicks began, and its state: it may be drawn anew as another one. */
let first: { button: Element | null; state: string } = { button: null, state: '' };

function buttonAt({ target }: Event): typeof first {
  const button = (target as Element).closest('button, a, summary');
  const switched = ['aria-expanded', 'aria-pressed'].map((name) => button?.getAttribute(name));
  const unfolded = button?.matches('[open] > summary');
  return { button, state: [button?.textContent, unfolded, ...switched].join() };
}

/**
 * Some people double-click everything. Their second click would press what the first one has just brought up: "Send and
 * print" where "Next: send it" was. And it would close again what the first one has opened.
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
      const { button, state } = buttonAt(event);
      if (button === first.button && state === first.state) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
