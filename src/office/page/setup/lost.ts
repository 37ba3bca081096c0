import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { dialog, hide } from '../../../base/page/kit/dialog.js';
import { restore } from '../settings/backup.js';

const line = h('p.message', { role: 'status' });

/**
 * Tells the owner that the office's file and its backup copy are both damaged. Resolves when the owner chooses
 * to start a new office. Restoring a backup reloads the page instead.
 */
export function tellLost(): Promise<void> {
  return new Promise((resolve) => {
    const anew = button('Start a new office', () => {
      hide(box);
      resolve();
    });
    const back = button('Restore from a backup', () => restore(line, { replaces: false }), 'primary');
    const box = dialog({
      id: 'lostBox',
      title: "Your office couldn't be opened",
      body: h(
        'div.stack',
        h(
          'p',
          "The file it's saved in is damaged, and so is the copy that Pelmora keeps beside it. Do you have a backup? " +
            'It brings back your team, inbox, schedules and My shop.',
        ),
        h(
          'p',
          'Your models and pictures in Documents › Pelmora are not affected, and your AI keys are still here. The ' +
            "damaged file is kept in the app's data folder.",
        ),
        line,
      ),
      foot: [anew, back],
    });
    say(line);
    box.hidden = false;
    setTimeout(() => back.focus(), 30);
  });
}
