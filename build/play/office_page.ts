import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Script, type Context } from 'node:vm';
import { build } from 'esbuild';
import { Window } from 'happy-dom';
import type { AgentRuntime } from '../../src/office/core/job.js';
import type { OfficeState } from '../../src/office/core/state.js';
import { fakeBack } from '../../src/office/page/testing/fake_back.js';
import { ROOT } from '../build_app.js';

const ENTRY = `
  import './office/page/data.js';
  import './research/page/research.js';
  import './phone/page/phone.js';
  import './office/page/app.js';
  export { S } from './office/page/state/office.js';
  export { A } from './office/page/room/records.js';`;

const bundle = await build({
  stdin: { contents: ENTRY, resolveDir: join(ROOT, 'src') },
  bundle: true,
  write: false,
  format: 'iife',
  globalName: 'office',
  target: 'es2023',
  outdir: ROOT,
  plugins: [
    {
      name: 'nothing is painted',
      setup: ({ onLoad }) =>
        onLoad({ filter: /room\/scene\.ts$/ }, () => ({
          contents: 'export class Scene { fit() {} paint() {} forget() {} }',
        })),
    },
  ],
  loader: { '.css': 'empty', '.png': 'empty', '.svg': 'text', '.woff2': 'empty', '.ttf': 'empty' },
});
const SCRIPT = new Script(bundle.outputFiles[0]!.text, { filename: 'office.js' });
const [, BODY] = /<body>([\s\S]*)<\/body>/.exec(
  readFileSync(join(ROOT, 'src/office/page/index.html'), 'utf8'),
)!;

const settled = async () => {
  for (let i = 0; i < 3; i++) await new Promise((done) => setImmediate(done));
};

/** A clock with timers for the page. Its time passes only when `pass` is called. */
function createClock(start: number) {
  const timers = new Map<number, { at: number; run: () => void; every?: number }>();
  let now = start;
  let last = 0;
  const set = (run: () => void, ms = 0, every?: number) => {
    timers.set(++last, { at: now + Math.max(1, ms), run, every });
    return last;
  };
  return {
    now: () => now,
    set,
    end: (timer: number) => timers.delete(timer),
    async pass(ms: number) {
      const until = now + ms;
      await settled();
      for (;;) {
        const [next] = [...timers].sort(([, a], [, b]) => a.at - b.at);
        if (!next || next[1].at > until) break;
        const [id, timer] = next;
        now = Math.max(now, timer.at);
        if (timer.every) timer.at = now + timer.every;
        else timers.delete(id);
        timer.run();
        await settled();
      }
      now = until;
    },
  };
}

/** Stands in for browser objects that the test window lacks: each property and each call returns this same object. */
const anything: unknown = new Proxy(() => {}, {
  get: (_, name) => (name === Symbol.toPrimitive ? () => 0 : anything),
  apply: () => anything,
  set: () => true,
});

export type Page = Awaited<ReturnType<typeof openPage>>;

interface Left {
  now: number;
  kept: Record<string, string>;
}

/** Opens the page with the files on disk and with what the previous page `left` in the browser's storage. */
export async function openPage(answers: Record<string, (...args: never[]) => unknown>, left: Left) {
  const clock = createClock(left.now);
  const window = new Window({ url: 'http://localhost/' });
  const { document } = window;
  let isOver = false;
  const whileOpen = Object.entries(answers).map(([name, answer]) => [
    name,
    (...args: never[]) => (isOver ? new Promise(() => {}) : answer(...args)),
  ]);
  const back = fakeBack(Object.fromEntries(whileOpen) as typeof answers);
  const context = window as unknown as Context;
  const RealDate = new Script('Date').runInContext(context) as DateConstructor;
  class PageDate extends RealDate {
    constructor(...args: []) {
      super(...(args.length ? args : ([clock.now()] as unknown as [])));
    }
    static override now = clock.now;
  }
  Object.assign(window, {
    plm: (globalThis as unknown as { plm: unknown }).plm,
    structuredClone,
    performance: { now: () => clock.now() - left.now },
    Date: PageDate,
    setTimeout: (run: () => void, ms?: number) => clock.set(run, ms),
    setInterval: (run: () => void, ms: number) => clock.set(run, ms, ms),
    clearTimeout: clock.end,
    clearInterval: clock.end,
    requestAnimationFrame: (run: () => void) => clock.set(run, document.hidden ? 1000 : 16),
    matchMedia: () => ({ matches: true, addEventListener() {} }),
    ResizeObserver: class {
      observe() {}
    },
    Image: class {
      onerror = () => {};
      set src(_: string) {
        queueMicrotask(() => this.onerror());
      }
    },
  });
  window.HTMLCanvasElement.prototype.getContext = () => anything as never;
  (window.HTMLElement.prototype as unknown as { animate: unknown }).animate = () => anything;
  for (const [name, value] of Object.entries(left.kept)) window.localStorage.setItem(name, value);
  document.body.innerHTML = BODY!;
  SCRIPT.runInContext(context);
  await clock.pass(0);
  const { S, A } = (context as { office: { S: OfficeState; A: Record<string, AgentRuntime> } }).office;

  const find = (selector: string) => document.querySelector(selector) as unknown as HTMLInputElement;
  const texts = (selector: string) =>
    ([...document.querySelectorAll(selector)] as unknown as HTMLElement[])
      .filter(({ hidden }) => !hidden)
      .map((element) => (element as HTMLTextAreaElement).value ?? element.textContent);
  /** Whether the owner could click the button, on whichever tab it is. */
  const canClick = (button: HTMLButtonElement) =>
    button.isConnected && !button.disabled && !button.closest('[hidden]:not(.panel)');
  const buttons = (name: string, inside = 'body') =>
    [...find(inside).querySelectorAll('button')].filter(
      (button) => button.textContent.trim() === name && canClick(button),
    );
  async function click(button: HTMLButtonElement | undefined, times = 1): Promise<void> {
    for (let i = 0; i < times; i++) if (button && canClick(button)) button.click();
    await clock.pass(0);
  }
  return {
    S,
    A,
    now: clock.now,
    pass: clock.pass,
    find,
    buttons,
    click,
    press: (name: string, inside?: string) => click(buttons(name, inside)[0]),
    async drop(name: string) {
      const event = new window.Event('drop', { bubbles: true });
      const file = new window.File([name], name, { type: 'image/png' });
      Object.assign(event, { dataTransfer: { files: [file], types: ['Files'] } });
      find('#task').dispatchEvent(event as unknown as Event);
      await clock.pass(100);
    },
    /** Sends the page an event from the back end. */
    tell: back.emit,
    attached: () => texts('.assign-files .clip'),
    async fromPhone(msg: object) {
      back.emit('phone.onMessage', { room: 'mine', msg: { i: 'q', ...msg } });
      await clock.pass(0);
      const answer = back.asked<[string, { re?: string }]>('phone.send').findLast(([, { re }]) => re === 'q');
      return answer![1] as { ok: boolean; note?: string; error?: string };
    },
    async hide(hidden: boolean) {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new window.Event('visibilitychange'));
      await clock.pass(0);
    },
    /** The text of the stopped task or request for changes that the page offers to restore. */
    offered: () => texts('.assign-undo, .entry-feedback textarea').join(' '),
    choose(selector: string, value: string) {
      find(selector).value = value;
      find(selector).dispatchEvent(new window.Event('change', { bubbles: true }) as unknown as Event);
    },
    type(selector: string, text: string) {
      find(selector).value = text;
      find(selector).dispatchEvent(new window.Event('input', { bubbles: true }) as unknown as Event);
    },
    typed: () => JSON.stringify([texts('#task'), { ...window.localStorage }]),
    /** Tells the page that its window is being closed. */
    leave() {
      for (const name of ['beforeunload', 'pagehide']) window.dispatchEvent(new window.Event(name));
    },
    /** Closes the page and returns what the next one starts with. */
    async end(): Promise<Left> {
      isOver = true;
      const kept = { ...window.localStorage } as unknown as Record<string, string>;
      await window.happyDOM.close();
      return { now: clock.now(), kept };
    },
  };
}
