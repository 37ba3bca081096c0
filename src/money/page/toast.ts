import { h } from '../../base/page/dom.js';

const line = h('div#shopToast', { role: 'status' });
document.body.append(line);
let timer = 0;

/** Shows a short message above every dialog. Warnings and errors stay longer. */
export function toast(text: string, look: '' | 'bad' | 'warn' = ''): void {
  clearTimeout(timer);
  line.textContent = text;
  line.className = look;
  timer = window.setTimeout(() => (line.textContent = ''), look ? 7000 : 3500);
}
