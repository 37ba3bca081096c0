import { h } from '../../base/page/dom.js';

const line = h('div#shopToast', { role: 'status' });
document.body.append(line);
let timer = 0;

/** What has just happened, over every dialog; a bad one stays longer. */
export function toast(text: string, bad = false): void {
  clearTimeout(timer);
  line.textContent = text;
  line.classList.toggle('bad', bad);
  timer = window.setTimeout(() => (line.textContent = ''), bad ? 7000 : 3500);
}
