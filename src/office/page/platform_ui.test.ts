import { expect, test, vi } from 'vitest';
import { fakeBack } from './testing/fake_back.js';

fakeBack();
Object.assign(plm, { platform: 'darwin' });
const ask = vi.fn();
Object.assign(window, { alert: ask, confirm: ask, prompt: ask });
document.body.innerHTML = `
  <p title="Saved on this PC">Press Ctrl+Z</p>
  <div class="md">Press Ctrl+Z on this PC</div>
  <textarea placeholder="Ctrl+Enter sends">on this PC</textarea>`;
await import('./platform_ui.js');

test("the page speaks a Mac's words, and leaves the owner's and the agents' alone", async () => {
  const [line, answer, box] = [...document.body.children] as [HTMLElement, HTMLElement, HTMLTextAreaElement];
  expect([line.textContent, line.title]).toEqual(['Press ⌘+Z', 'Saved on this Mac']);
  expect(answer.textContent).toBe('Press Ctrl+Z on this PC');
  expect([box.placeholder, box.value]).toEqual(['⌘+Enter sends', 'on this PC']);

  window.confirm('Restart this PC?');
  expect(ask).toHaveBeenCalledWith('Restart this Mac?');

  const later = document.createElement('div');
  later.innerHTML = '<b>It runs in the system tray</b>';
  document.body.append(later);
  answer.append('Ctrl too');
  await new Promise((done) => setTimeout(done));
  expect(later.textContent).toBe('It runs in the menu bar');
  later.querySelector('b')!.firstChild!.nodeValue = 'Shown in File Explorer';
  await new Promise((done) => setTimeout(done));
  expect(later.textContent).toBe('Shown in Finder');
  expect(answer.textContent).toContain('Ctrl too');
});
