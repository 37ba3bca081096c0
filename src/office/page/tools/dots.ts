import { h } from '../../../base/page/dom.js';

const TIP = 'Tools for selling: personalized orders, product photos, cut files, your shop and Print watch';

/** Repeats the tools' dots and badges on the Tools button, because the menu hides the tools' own buttons. */
export function makeDots(button: HTMLElement) {
  const watch = h('span.dot#toolsWatchDot', { hidden: true, 'aria-hidden': 'true' });
  const shop = h('span.badge.warn#toolsShopDot', { hidden: true, 'aria-hidden': 'true' });
  button.append(watch, shop);

  return function mirrorDots(): void {
    const low = shown('#shopDot');
    const print = shown('#pwDot');
    const alert = print?.classList.contains('bad') ?? false;
    const reasons = [
      low && (low.title || 'items are running low'),
      print && (alert ? 'Print watch has an alert' : 'Print watch is on'),
    ].filter(Boolean);

    // Write only values that have changed. Every change of the header calls this function again, so it would
    // never stop.
    set(shop, 'hidden', !low);
    set(shop, 'textContent', low?.textContent ?? '');
    set(watch, 'hidden', !print);
    set(watch, 'className', alert ? 'dot bad' : 'dot');
    set(button, 'title', reasons.length ? `${TIP} (${reasons.join('; ')})` : TIP);
    const name = ['Tools', reasons.join('; ')].filter(Boolean).join(': ');
    if (button.getAttribute('aria-label') !== name) button.setAttribute('aria-label', name);
  };
}

function shown(selector: string): HTMLElement | null {
  const dot = document.querySelector<HTMLElement>(selector);
  return dot && !dot.hidden ? dot : null;
}

function set<K extends 'hidden' | 'textContent' | 'className' | 'title'>(
  element: HTMLElement,
  name: K,
  value: HTMLElement[K],
): void {
  if (element[name] !== value) element[name] = value;
}
