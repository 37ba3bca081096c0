import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';

const phone = {
  buttonHtml: () => '<button data-act="wsphone">Send to phone</button>',
  messageHtml: () => '',
};
vi.mock('../../../office/page/api.js', () => ({ neighbours: { phone } }));
const call = vi.fn(async () => ({ ok: true, token: 'a1', name: 'owl photo.png', files: [] }));
vi.stubGlobal('plm', { z48: { on() {}, call } });
const { makeFilm, makeGameFiles, progress, results } = await import('./jobs.js');
const { workshop } = await import('../state.js');

function open(uid: string): void {
  const editing = { sid: uid, parts: [], settings: async () => {}, now: { snap: 0, ops: [] } };
  Object.assign(workshop, { office: { atWork: () => () => {} }, item: { uid, task: uid }, editing });
}
function toPhone(): number {
  draw(document.body, results());
  return document.querySelectorAll('[data-act=wsphone]').length;
}

test("a film goes to the phone from its own model, not from another's folder", async () => {
  open('owl');
  await makeFilm();
  expect(toPhone()).toBe(1);
  open('mug');
  expect(toPhone()).toBe(0);
});

test('while a model is being filmed, other models show its name, even after game files were refused', async () => {
  open('owl');
  Object.assign(workshop.office, { note() {} });
  let filmed = (_answer: never) => {};
  call.mockReturnValueOnce(new Promise((done) => (filmed = done)));
  const film = makeFilm();
  await vi.waitUntil(progress);
  const line = () => {
    draw(document.body, progress());
    return document.querySelector('[role=status]')!.textContent;
  };
  expect(line()).toBe('Getting the model ready');
  open('mug');
  expect(line()).toBe('owl: Getting the model ready');
  // The game files were started before the film had disabled their button.
  call.mockResolvedValueOnce({ ok: false, error: 'Wait for it, or press Stop.' } as never);
  await makeGameFiles({ levels: ['light'], scale: 'printed' });
  expect(line()).toBe('owl: Getting the model ready');
  filmed({ ok: false } as never);
  await film;
});

test('an owner who went back to the office is told there when a film or game files are ready', async () => {
  open('owl');
  const note = vi.fn();
  Object.assign(workshop.office, { note });
  document.body.innerHTML = '<div id="workshop" hidden></div>';
  await makeFilm();
  expect(note).toHaveBeenCalledWith("owl photo.png is in the model's folder.", false);
  await makeGameFiles({ levels: ['light'], scale: 'printed' });
  expect(note).toHaveBeenCalledWith('The game files of owl are in its folder.', false);
});
