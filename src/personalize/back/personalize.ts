import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import { proposed } from '../../base/back/dialog_place.js';
import { plain } from '../../base/back/plain_errors.js';
import { saveChosen } from '../../base/back/whole_file.js';
import { SITE } from '../../base/core/maker.js';
import { list, text } from '../../base/core/read.js';
import type { Failure, Result } from '../../base/core/result.js';
import { FONTS } from '../../base/core/fonts.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { partsCatalogue } from '../../parts/back/api.js';
import { loadCatalog } from '../../studio/back/api.js';
import { MOST_OFFERS } from '../core/data.js';
import type { OfferWithLink, PersonalizeCalls } from '../core/channels.js';
import type { SavedOffer } from '../core/offer.js';
import type { OfferSource } from '../core/source.js';
import { LIM } from '../core/tables.js';
import { offerCodes } from './api.js';
import { cleanBlocked } from './blocked.js';
import { etsyFields, parseOrder } from './listing.js';
import { buildOffer, refuse } from './offers.js';
import { decodeAll } from './orders.js';
import { madeFiles, noteMade, withMade } from './made.js';
import { linkOf, pageOffer } from './page_offer.js';
import { lostOf } from './params.js';
import { fitsQr, qrPicture } from './qr.js';
import { listSources } from './sources.js';
import { readState, writeState, type State } from './store.js';

const TOO_BIG: Failure = {
  ok: false,
  tooBig: true,
  error: 'Too many designs for a QR picture — share the link instead.',
};

type Context = Pick<
  ModuleContext,
  'handle' | 'app' | 'dialogs' | 'log' | 'readJSON' | 'writeJSON' | 'inModels'
>;

/** Saves the offers that buyers personalize, and reads the codes in their orders. */
export function register(ctx: Context): void {
  const site = ((!ctx.app.packaged && process.env.PLM_SITE) || SITE).replace(/\/+$/, '');
  let known: Promise<OfferSource[]> | undefined;
  const sourceList = () => (known ??= loadSources(ctx));

  const withLink = (offer: SavedOffer, sources: OfferSource[]): OfferWithLink => ({
    ...offer,
    link: linkOf(offer, site),
    lost: lostOf(offer, sources),
  });
  const offerIn = ({ offers }: State, id: unknown): SavedOffer =>
    offers.find((offer) => offer.id === text(id)) ?? refuse("That offer isn't saved any more.");
  const placeOf = (design: unknown) => Number(design) || 0;

  /**
   * Loads the state and passes it to `work`. To save a change, `work` must do so before it awaits anything: otherwise
   * two calls could overwrite each other's changes.
   */
  const handle =
    <T extends object>(
      work: (state: State, sources: OfferSource[], ...args: unknown[]) => Result<T> | Promise<Result<T>>,
    ) =>
    async (...args: unknown[]): Promise<Result<T>> => {
      const sources = await sourceList();
      return work(readState(ctx, sources), sources, ...args);
    };

  offerCodes(async () => {
    try {
      return readState(ctx, await sourceList()).offers.map(pageOffer);
    } catch (error) {
      // My shop can still read its orders. Without the offers, it only misses damaged codes.
      ctx.log('personalize codes', error);
      return [];
    }
  });

  answerSafely<PersonalizeCalls>(ctx, 'personalize', {
    sources: handle((_state, sources) => ({ ok: true, sources, fonts: [...FONTS], limits: LIM })),
    state: handle(({ offers, blocked }, sources) => ({
      ok: true,
      offers: offers.toReversed().map((offer) => withLink(offer, sources)),
      blocked,
    })),
    save: handle((state, sources, draft) => {
      if (state.offers.length + state.aside.length >= MOST_OFFERS)
        refuse(`You have ${MOST_OFFERS} offers. Delete an old one first.`);
      const offer = buildOffer(draft, sources);
      writeState(ctx, { ...state, offers: [...state.offers, offer] });
      return { ok: true, offer: withLink(offer, sources) };
    }),
    remove: handle((state, _sources, id) => {
      const others = <T extends { id: string }>(all: T[]) => all.filter((offer) => offer.id !== text(id));
      const offers = others(state.offers);
      writeState(ctx, { ...state, offers, aside: others(state.aside) });
      return { ok: true, removed: state.offers.length - offers.length };
    }),
    blocked: handle((state, _sources, words) => {
      const blocked = cleanBlocked(words);
      writeState(ctx, { ...state, blocked });
      return { ok: true, blocked };
    }),
    decode: handle(async ({ offers, blocked }, sources, pasted) => {
      const read = decodeAll(pasted, offers, { sources, blocked });
      return { ok: true, ...read, rows: await withMade(ctx, read.rows) };
    }),
    fields: handle((state, _sources, id, design) => ({
      ok: true,
      ...etsyFields(offerIn(state, id), placeOf(design)),
    })),
    parse: handle(async (state, sources, id, design, order) => {
      const context = { sources, blocked: state.blocked };
      const [row] = await withMade(ctx, [parseOrder(offerIn(state, id), placeOf(design), order, context)]);
      return { ok: true, row };
    }),
    made: handle((_state, _sources, key, files) => {
      noteMade(ctx, key, files);
      return { ok: true };
    }),
    files: handle(async (_state, _sources, keys) => ({
      ok: true,
      files: (await madeFiles(ctx, list(keys).map(text))).map((one) => one?.made ?? null),
    })),
    qr: handle((state, _sources, id) => {
      const link = linkOf(offerIn(state, id), site);
      if (!fitsQr(link)) return TOO_BIG;
      const png = Buffer.from(qrPicture(link)).toString('base64');
      return { ok: true, png: `data:image/png;base64,${png}` };
    }),
    saveqr: handle(async (state, _sources, id) => {
      const offer = offerIn(state, id);
      const link = linkOf(offer, site);
      if (!fitsQr(link)) return TOO_BIG;
      const title = plainLetters(offer.title)
        .replace(/[^A-Za-z0-9_ -]/g, '')
        .trim();
      const path = await ctx.dialogs.saveFile({
        path: proposed(ctx.app, 'desktop', `${title.slice(0, 40) || 'personalize'} QR.png`),
        filters: [{ name: 'PNG picture', extensions: ['png'] }],
      });
      if (!path) return { ok: false, canceled: true };
      try {
        saveChosen(path, qrPicture(link, 1200));
      } catch (error) {
        ctx.log('personalize saveqr', error);
        refuse(plain(error, "The picture couldn't be saved. Pick another folder.", 'that folder'));
      }
      return { ok: true, path };
    }),
  });
}

async function loadSources(ctx: Context): Promise<OfferSource[]> {
  const makers = await loadCatalog(ctx.log);
  try {
    return listSources(makers, partsCatalogue());
  } catch (error) {
    ctx.log('personalize parts', error);
    return listSources(makers, null);
  }
}
