/*
 * Tests how the main window opens, hides, closes, saves its position and recovers from a crash,
 * together with the tray hint and the question before quitting. A fake host stands in for the
 * desktop: a test raises events through `happens` and then compares the ordered record in `shown`.
 * Delayed work is held back until the test runs it, so no test waits for real time.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDataFolder } from '../../../base/back/data_folder.js';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { fakeHost } from '../../fixtures/fake_host.js';
import { mayEnd } from './quit.js';
import { trayIcon } from './tray.js';
import { mainWindow, shownPlatform } from './window.js';
import { leastSize, windowBounds } from './window_bounds.js';

const SCREEN = { x: 0, y: 0, width: 1920, height: 1040 };
const DEFAULT = { width: 1600, height: 1000, max: false };

// The laptop row has no saved bounds and a screen too small for the default size: the result is 40
// narrower (1366 to 1326) and 30 lower (728 to 698) than the work area, and maximized.
test.each([
  ['where it was', { x: 100, y: 50, width: 1200, height: 800, max: true }, [SCREEN], 'as saved'],
  ['first start', {}, [SCREEN], DEFAULT],
  ['a screen that is gone', { x: -5000, y: 0, width: 1200, height: 800 }, [SCREEN], DEFAULT],
  ['too narrow', { x: 0, y: 0, width: 850, height: 800 }, [SCREEN], DEFAULT],
  ['damaged', { x: '0', y: null, width: 1200, height: 800 }, [SCREEN], DEFAULT],
  ['a laptop', {}, [{ ...SCREEN, width: 1366, height: 728 }], { width: 1326, height: 698, max: true }],
])('window bounds: %s', (_name, saved, areas, expected) => {
  expect(windowBounds(saved, areas)).toEqual(expected === 'as saved' ? saved : expected);
});

test('a window may be as small as the smallest screen', () => {
  expect(leastSize([SCREEN])).toEqual({ minWidth: 960, minHeight: 600 });
  // Width and height are limited separately: 1093 still has room for 960, but 566 is less than
  // 600, so the height alone drops.
  const laptop = { ...SCREEN, width: 1093, height: 566 };
  expect(leastSize([SCREEN, laptop])).toEqual({ minWidth: 960, minHeight: 566 });
});

function open(startHidden = false, staysInTray = true, unsaved = false, wanted = false) {
  const dir = tempDir();
  const balloons: string[] = [];
  const fake = fakeHost(dir, { tray: () => ({ balloon: (title) => balloons.push(title) }) });
  let afterWait = () => {};
  const waits: number[] = [];
  const tray = trayIcon(
    fake.host,
    () => {},
    () => {},
    'win32',
  );
  tray.create();
  const window = mainWindow({
    host: fake.host,
    data: openDataFolder(() => dir),
    isAppPage: () => true,
    staysInTray: () => staysInTray,
    startHidden,
    onKept: () => {},
    onHidden: tray.hint,
    mustAsk: () => unsaved,
    quit: () => fake.shown.push('asks before it quits'),
    onPageEnds() {},
    onSystemEnds: () => fake.shown.push('finishes saving'),
    onCrash() {},
    // Keeps the latest function and notes its delay instead of starting a timer. The cancel
    // function does nothing, so a newer call simply replaces the older one.
    later: (f, ms) => ((afterWait = f), waits.push(ms), () => {}),
  });
  // Asks for the window before `open` has created it, which is remembered until the page is ready.
  if (wanted) window.show();
  window.open();
  const saved = () => JSON.parse(readFileSync(join(dir, 'window.json'), 'utf8')) as object;
  return { ...fake, window, balloons, saved, waits, afterWait: () => afterWait() };
}

test('closing hides the window to the tray, with one hint, until the owner quits', () => {
  const { happens, shown, balloons } = open();
  happens('ready');
  expect([happens('close'), happens('close')]).toEqual(['keep', 'keep']);
  expect(shown).toEqual(['show', 'hide', 'hide']);
  expect(balloons).toEqual(['Pelmora is still running']);
  // Once a quit has begun, the close handler lets the window go before it considers the tray.
  happens('before-quit');
  expect(happens('close')).toBe('close');
  expect(open(false, false).happens('close')).toBe('close');
});

test('closing asks first if there are unsaved changes or running work', async () => {
  const { happens, shown } = open(false, false, true);
  expect(happens('close')).toBe('keep');
  expect(shown).toEqual(['asks before it quits']);

  const nothing = { unsaved: () => false, tasks: () => 0, prints: () => 0 };
  /** The owner quits twice and then clicks the button with this number. Returns everything that happened. */
  const after = async (open: object, button: number, forGood = true) => {
    const events: unknown[] = [];
    const ask = ({ title }: { title?: string }) => (events.push(title), Promise.resolve(button));
    const agrees = mayEnd({ ask }, { ...nothing, ...open }, () => events.push('show'));
    // Not awaited, so the question is still open when the second quit comes. That one brings the
    // window forward again and gets false at once, without a second question. Its result is
    // recorded first.
    const first = agrees(forGood);
    events.push(await agrees(forGood), await first);
    return events;
  };
  const working = 'Pelmora is still working';
  expect(await after({}, 0)).toEqual([true, true]);
  // Unsaved changes take precedence over running tasks, so one question appears, about the
  // changes.
  expect(await after({ unsaved: () => true, tasks: () => 2 }, 0)).toEqual([
    'show',
    'Changes not saved',
    'show',
    false,
    false,
  ]);
  expect(await after({ tasks: () => 2 }, 0)).toEqual(['show', working, 'show', false, false]);
  // The button counts for the first quit alone; the second was already refused.
  expect(await after({ tasks: () => 2 }, 1)).toEqual(['show', working, 'show', false, true]);
  // Watching a print continues after a restart, so only a final quit asks.
  const watches = { prints: () => 1 };
  expect(await after(watches, 0)).toEqual(['show', 'Print watch is at work', 'show', false, false]);
  expect(await after(watches, 0, false)).toEqual([true, true]);
});

test('a quiet start shows no window until the owner opens Pelmora', () => {
  const { happens, shown, window } = open(true);
  happens('ready');
  expect(shown).toEqual([]);
  window.show();
  expect(shown).toEqual(['show']);

  // An early request to show the window outweighs the hidden start.
  const early = open(true, true, false, true);
  early.happens('ready');
  expect(early.shown).toEqual(['show']);
});

test('when Windows shuts down, the page saves first, and a save in progress is finished', () => {
  const { happens, shown } = open();
  happens('system ends');
  // The order matters: the page is told to send its last changes before the current save is
  // finished.
  expect(shown).toEqual(['send state:last-save', 'finishes saving']);
});

test('a maximized window remembers its normal position, on the screen to which it was moved', () => {
  const { happens, state, afterWait, saved } = open();
  happens('moved');
  afterWait();
  // The bounds lie to the right of the 1920 wide main screen. They are stored as they are, with
  // the maximized state beside them in `max`.
  Object.assign(state, { maximized: true, bounds: { x: 1930, y: 20, width: 1000, height: 700 } });
  happens('moved');
  afterWait();
  expect(saved()).toEqual({ x: 1930, y: 20, width: 1000, height: 700, max: true });
});

test('a crashed page is loaded again, and after a longer pause if it crashes again', () => {
  const { happens, shown, waits, afterWait } = open();
  // A clean ending is no crash, so no reload is planned.
  happens('gone', 'clean');
  expect(waits).toEqual([]);
  happens('gone', 'memory');
  afterWait();
  expect(shown).toEqual(['reload']);
  happens('gone', 'crashed');
  // The first crash has no recent one before it and waits 500 ms. The second follows within a
  // minute and waits 30 seconds.
  expect(waits).toEqual([500, 30_000]);
  happens('before-quit');
  // The reload checks for a quit when it runs, not when it is planned, so the one still waiting
  // does nothing.
  afterWait();
  expect(shown).toEqual(['reload']);
});

test("only a developer's copy can show the wording of another system", () => {
  expect(shownPlatform(false, 'darwin')).toBe('darwin');
  // A name outside the three known systems is ignored, even in a developer's copy.
  expect(shownPlatform(false, 'beos')).toBe(undefined);
  expect(shownPlatform(true, 'darwin')).toBe(undefined);
});
