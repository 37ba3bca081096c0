import { sysText } from '../../base/core/system_words.js';
import { el, type Drawn } from '../../base/page/draw.js';
import type { EngineState } from '../../engine/core/channels.js';
import { DESIGNS } from '../core/designs.js';
import { giftsTab, type Seen } from './see.js';
import type { GuideRun, Step } from './steps.js';

const b = (words: string) => el('b', words);

export function titleOf({ step, opened }: GuideRun): string {
  const titles: Record<Step, string> = {
    printer: 'Your first 3D print',
    library: 'Open the Library',
    design: 'Pick a design',
    change: 'Make it yours',
    print: 'Get it ready to print',
    saved: 'Your print file is saved',
    done: opened ? "It's in your slicer. You did it!" : 'Your print file is ready!',
  };
  return titles[step];
}

const BACK = (): Drawn => ['Click ', b('3D Workshop'), ' at the top to get back to your design.'];
const backBy = (button: string): Drawn => ['Click ', b(button), ' to get back to your design.'];

/** Returns the instructions for the current step. */
export function textOf(run: GuideRun, seen: Seen, now: number, engine: EngineState): Drawn {
  switch (run.step) {
    case 'printer':
      return "In about 5 minutes you'll have a keychain with your name on it, ready to print. First: which printer do you have?";
    case 'library':
      if (seen.library) return 'The Library is open.';
      return [
        'Click ',
        b('Library'),
        seen.workshop && seen.editing ? ' on the left.' : ' at the top.',
        ` It has over ${DESIGNS} print-ready designs, all free.`,
      ];
    case 'design':
      return designText(run, seen, now, engine);
    case 'change':
      if (!seen.workshop) return BACK();
      if (seen.busy) return 'Updating your design…';
      if (!seen.settings && seen.back) return backBy(seen.back);
      if (!seen.settings)
        return ['Click your design in the ', b('Parts'), ' list to see what you can change.'];
      if (run.changed)
        return ['Nice! Your design changes in a moment. Click ', b('Next'), ' when it looks right.'];
      if (seen.textField)
        return [
          'Change one thing: type your name and press ',
          b('Enter'),
          ', or change the size or a color.',
        ];
      return 'Change one thing, like the size or a color. It changes in a moment.';
    case 'print':
      if (seen.slicers) return ['Pick the slicer you print with, then click ', b('Open'), '.'];
      if (!seen.workshop) return BACK();
      if (seen.busy) return 'Making the print file…';
      if (!seen.slicerButton) return seen.back ? backBy(seen.back) : BACK();
      return [
        'Click ',
        b(seen.slicerButton),
        sysText`. Your slicer opens with it, ready to slice and print. No slicer on this PC? We save the print file for you.`,
      ];
    case 'saved':
      return [
        sysText`No slicer on this PC yet, so your print file is saved`,
        run.kept && [' in ', b('Documents > Pelmora > Print files')],
        '. Click ',
        b('Next'),
        '.',
      ];
    case 'done':
      return null;
  }
}

function designText(run: GuideRun, seen: Seen, now: number, engine: EngineState): Drawn {
  if (seen.busy)
    return seen.workshop
      ? `Putting it on the build plate…${whySlow(run, now, engine)}`
      : ['Your design is being made. Click ', b('3D Workshop'), ' at the top to watch.'];
  if (!seen.library)
    return run.lost
      ? 'Your design was closed. Pick it again in the Library.'
      : ['Open the ', b('Library'), ' again to pick a design.'];
  if (seen.keychain)
    return [
      run.lost && 'Your design was closed. ',
      'Click ',
      b('Name keychain'),
      '. It goes on the build plate at its real size, ready to print. (Any design works.)',
    ];
  const tab = giftsTab();
  if (!tab)
    return 'Click any design that you like. It goes on the build plate at its real size, ready to print.';
  const shelf = tab.textContent
    .replace(/\s+/g, ' ')
    .replace(/\d+ ?$/, '')
    .trim();
  return ['Click ', b(shelf), ' to see the keychains.'];
}

const SLOW_MS = 8000;

function whySlow({ busySince }: GuideRun, now: number, { state }: EngineState): string {
  if (state !== 'ready') return ' The first time, the 3D engine sets itself up (one time, a few minutes).';
  return busySince && now - busySince > SLOW_MS ? ' The first start can take up to a minute.' : '';
}

/** Returns how far the setup of the 3D engine is, or an empty string if it is ready or hasn't started. */
export function engineLine({ state, pct, mb, total }: EngineState): string {
  if (state === 'downloading')
    return `Getting the 3D engine ready (one time): ${Math.round(pct ?? 0)}%${total ? `, ${Math.round(mb ?? 0)} of ${Math.round(total)} MB` : ''}. You can keep going.`;
  if (state === 'checking' || state === 'unpacking') return 'Getting the 3D engine ready: almost done…';
  if (state === 'error')
    return "The 3D engine couldn't be set up yet. It tries again when you pick a design.";
  return '';
}
