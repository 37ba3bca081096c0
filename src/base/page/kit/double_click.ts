/**
 * The button under the pointer at the first of several quick clicks, and its state then. The state is needed because
 * redrawing may turn the same element into another button.
 */
let first: { button: Element | null; state: string } = { button: null, state: '' };

function buttonAt({ target }: Event): typeof first {
  const button = (target as Element).closest('button, a, summary');
  const switched = ['aria-expanded', 'aria-pressed'].map((name) => button?.getAttribute(name));
  const unfolded = button?.matches('[open] > summary');
  return { button, state: [button?.textContent, unfolded, ...switched].join() };
}

/**
 * Ignores the second click of a double-click if the first one changed what is under the pointer. Some people
 * double-click everything. Their second click would press what the first one brought up, such as "Send and print" in
 * the place of "Next: send it", or close again what the first one opened.
 */
export function watchDoubleClicks(): void {
  addEventListener(
    'mousedown',
    (event) => {
      if (event.detail < 2) first = buttonAt(event);
      // Otherwise the second press would take the focus from what the first click brought up, or select text there.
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
