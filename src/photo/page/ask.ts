/*
 * Shows a dialog that lists the parts of a download with their sizes, and turns the owner's choice
 * into a promise of true or false. Both buttons, Escape and a click beside the dialog lead to the
 * same closing function, which removes the layer before it resolves the promise.
 */
import { sysText } from '../../base/core/system_words.js';
import { h } from '../../base/page/dom.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { staysHere } from '../../sync/page/api.js';
import type { PhotoPlan } from '../core/channels.js';

/** Asks the owner to agree to the download of the photo AI. Resolves to false if they don't. */
export function askForDownload({ mb, parts }: PhotoPlan, maker: string): Promise<boolean> {
  return new Promise((done) => {
    // Uses `layer`, which is declared further down. That works because it runs on a click or key
    // press, when `layer` has long been set.
    const end = (agreed: boolean) => {
      // Hide it before removing it, so that the focus returns to where it was.
      layer.hidden = true;
      layer.remove();
      done(agreed);
    };
    const yes = button('Download and make it', () => end(true), 'primary');
    yes.autofocus = true;
    const layer = dialog({
      id: 'photoAsk',
      title: 'One-time download: the photo AI',
      body: h('div.stack', [
        h(
          'p',
          staysHere(
            sysText`${maker} runs on this PC, so your photos never leave it and it's free to use.`,
            sysText`${maker} runs on this PC and is free to use.`,
          ),
          ' The first time, Pelmora downloads the photo AI once: ',
          h('b', `about ${mb} MB`),
          '.',
        ),
        h(
          'ul',
          parts.map((part) => h('li', `${part.label} · ${part.mb} MB`)),
        ),
        h(
          'p.hint',
          "It comes from the open-source projects' own download servers and is checked before it's used. You can stop it at any time; it carries on where it stopped.",
        ),
      ]),
      foot: [onEscape(button('Not now', () => end(false))), yes],
    });
    // Clicks inside the dialog bubble up to here too, but their target is an inner element, so
    // they don't close it.
    layer.addEventListener('click', ({ target }) => {
      if (target === layer) end(false);
    });
    openOver(layer);
  });
}
