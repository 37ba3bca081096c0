import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { Bridge } from '../../engine/back/api.js';
import { LIBRARY } from '../core/channels.js';
import { copyIn } from './photo_copy.js';
import { recordUse } from './photo_index.js';

type Context = Pick<ModuleContext, 'handle' | 'dialogs' | 'file' | 'inModels' | 'paths'>;

/** Lets the owner pick photos for Library designs. A copy is kept for as long as a model uses it. */
export function registerPhotos(ctx: Context): void {
  const dir = () => ctx.file('Library photos');
  Bridge.onPhotos = (file, names) => {
    const model = ctx.inModels(file);
    if (model) recordUse(dir(), model, names, ctx.paths);
  };
  answerPage(ctx, LIBRARY, {
    async pickPhoto() {
      const [picked] = await ctx.dialogs.openFile({
        title: 'Pick a photo',
        filters: [{ name: 'Photos (PNG, JPG)', extensions: ['png', 'jpg', 'jpeg', 'jfif'] }],
      });
      return picked ? copyIn(picked, dir()) : { ok: false, canceled: true };
    },
  });
}
