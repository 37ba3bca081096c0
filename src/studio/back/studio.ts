/*
 * Answers the requests of the Studio page: the catalog of makers, their runs, and the files and
 * pictures that the page shows, opens or saves. A path from the page first goes through
 * ctx.inModels(), and the handlers go on only with the path that it returns. Both the catalog and
 * each run get their makers from makers(), so a form and its run follow the same printer and
 * prices. When opening, saving or drawing fails, the page gets a reply with ok: false and a
 * message.
 */
import { text } from '../../base/core/read.js';
import { svgPicture } from './svg_picture.js';
import { readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { copyOut } from '../../base/back/copy_out.js';
import { proposed } from '../../base/back/dialog_place.js';
import { isFile } from '../../base/back/is_file.js';
import { plain, userErr } from '../../base/back/plain_errors.js';
import { FONTS } from '../../base/core/fonts.js';
import { copyName } from '../../models/back/api.js';
import { myShop } from '../../money/back/api.js';
import { countStudio } from '../../threed/back/api.js';
import { ownPrinter } from '../../printer/back/api.js';
import { whyMissing } from '../../sync/back/api.js';
import { STUDIO } from '../core/channels.js';
import { withPrices, withPrinter } from '../core/values.js';
import { loadCatalog } from './catalog.js';
import { isPicture, MOST_BYTES } from './pictures.js';
import { run, running, stop, stopAll } from './run.js';

/**
 * File types that open in the system's program for them. Any other file, such as a script, is only shown in its
 * folder.
 */
const OPENED = new Set('png jpg jpeg mp4 svg dxf html pdf 3mf usdz glb stl csv txt zip'.split(' '));
const GONE = 'That file is no longer there.';

/**
 * Gives the extension without its dot, in lower case: "Vase.3MF" becomes "3mf". A name without an
 * extension gives an empty string, which isn't in OPENED, so such a file is only shown in its
 * folder.
 */
const kindOf = (file: string) => extname(file).slice(1).toLowerCase();

export function register(ctx: ModuleContext): void {
  countStudio(running);
  ctx.onPageReset(stopAll);
  ctx.app.onWillQuit(stopAll);

  /** Only a developer's copy may load test makers and use stand-in services. */
  const env = ctx.app.packaged ? {} : process.env;
  // Applies the printer and the prices anew at each call, so a change to either reaches the next
  // form and the next run without a restart.
  const makers = async () => {
    const all = withPrinter(await loadCatalog(ctx.log, env.PLM_STUDIO_TEST === '1'), ownPrinter());
    try {
      const prices = myShop().settings();
      // Without settings from My shop, the makers keep the default prices of their own forms.
      return prices ? withPrices(all, prices) : all;
    } catch (error) {
      // The Studio has to open even if My shop's data can't be read.
      ctx.log('studio prices', error);
      return all;
    }
  };

  answerPage(ctx, STUDIO, {
    catalog: async () => ({
      items: await makers(),
      fonts: FONTS.map(({ id, label, file }) => [id, label, file] as const),
    }),
    run: async (request) =>
      run(request, ctx, {
        makers: await makers(),
        tell: (news) => ctx.toWin(STUDIO.onProgress, news),
        maps: { geocodeUrl: env.PLM_GEOCODE, terrainUrl: env.PLM_TERRAIN },
      }),
    stop,
    async file(given, how) {
      const path = ctx.inModels(given);
      if (!path || !isFile(path)) return { ok: false, error: whyMissing(given, GONE) };
      if (how === 'save') return save(ctx, path);
      try {
        if (how === 'folder' || !OPENED.has(kindOf(path))) ctx.shell.showInFolder(path);
        else await ctx.shell.openPath(path);
        return { ok: true };
      } catch (error) {
        return { ok: false, error: plain(error) };
      }
    },
    async drawn(svg) {
      try {
        // Four base64 characters hold three bytes, so a limit of 2 * MOST_BYTES characters lets
        // through up to 1.5 * MOST_BYTES bytes of SVG. A longer text is cut there.
        const png = await svgPicture(Buffer.from(text(svg).slice(0, MOST_BYTES * 2), 'base64'));
        return { ok: true, png: Buffer.from(png).toString('base64') };
      } catch (error) {
        return { ok: false, error: plain(error) };
      }
    },
    async picture(given) {
      const path = ctx.inModels(given);
      // The order matters: the size is looked up only for an accepted path, and before readFile(),
      // so that a huge file is never loaded into memory.
      if (!path || !isPicture(path) || (await stat(path)).size > MOST_BYTES) return { ok: false };
      // Any kind other than svg and png that isPicture() accepts is labelled as JPEG, which covers
      // both "jpg" and "jpeg".
      const mime = { svg: 'image/svg+xml', png: 'image/png' }[kindOf(path)] ?? 'image/jpeg';
      return { ok: true, name: basename(path), mime, data: await readFile(path, 'base64') };
    },
  });
}

async function save({ dialogs, app, log }: ModuleContext, path: string) {
  const kind = kindOf(path);
  const target = await dialogs.saveFile({
    path: proposed(app, 'desktop', copyName(path)),
    filters: [{ name: kind.toUpperCase(), extensions: [kind] }],
  });
  // Closing the dialog isn't a failure, so this reply has no error text, unlike the one for a
  // failed copy below.
  if (!target) return { ok: false as const };
  try {
    await copyOut(path, target);
    return { ok: true as const, path: target };
  } catch (error) {
    const sorry = "The file couldn't be saved. Pick another folder and try again.";
    return { ok: false as const, error: userErr(log, 'studio:file', error, sorry, 'that folder') };
  }
}
