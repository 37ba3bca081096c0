import { jobKey } from '../core/plan.js';
import { sysText } from '../../base/core/system_words.js';
import { MANAGER } from '../../office/core/desks.js';
import { clean } from '../../kwresearch/core/kwrules.js';
import type { RunningJob } from '../../office/core/job.js';
import type { ManagerEnd } from '../../office/page/api.js';
import { designsFor } from '../../parts/core/search.js';
import { loadCatalogue } from '../../parts/page/api.js';
import { productText, type CardStep, type DesignChoice, type ProductCard } from '../core/product_card.js';
import { cardNow, changeCard, STEP_JOB, stepRuns } from './cards.js';
import { photoAsk } from './files.js';
import type { Manager } from './manager.js';
import { markDone } from './marks.js';

const MOST_DESIGNS = 6;
/** Picking a design takes almost no time. This delay lets the owner see that the agent is working. */
const MOMENT_MS = 400;

/** Picks a Library design for a new product, and returns a product card. The owner starts its steps one by one. */
export async function doDesign(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const catalogue = await loadCatalogue().catch(() => null);
  if (!catalogue) return { error: "The Library couldn't be opened. Restart Pelmora and try again." };
  const { product: asked, design } = job.bizFor ?? {};
  const product = clean(asked, 80);
  const wanted = catalogue.parts.filter((part) => part.kind === 'design' && part.id === design);
  const matches = designsFor(catalogue, [product], MOST_DESIGNS).filter((match) => match.id !== design);
  const alts: DesignChoice[] = [...wanted, ...matches]
    .slice(0, MOST_DESIGNS)
    .map(({ id, name }) => ({ id, name: name.slice(0, 60) }));
  await new Promise((done) => setTimeout(done, MOMENT_MS));

  const card: ProductCard = {
    type: 'product',
    product,
    design: alts[0]?.id ?? '',
    designName: alts[0]?.name ?? '',
    alts,
    file: false,
    photos: false,
    listing: false,
  };
  const item = m.result(id, `New product: ${product}`, {
    kind: 'biz',
    biz: { ...card },
    text: productText(card, false),
  });
  return {
    items: [item],
    after() {
      markDone(m, job);
      // The listing belongs to the same job, so it doesn't count toward the daily limit again.
      if (!m.whyNot(m.writer, 'listing')) writeFor(m, item.uid, product);
    },
  };
}

function writeFor(m: Manager, card: string, product: string): 'gone' | 'queued' | 'started' {
  const answer = m.office.assign(m.writer, `Etsy listing: ${product}`, [], {
    biz: 'listing',
    bizFor: {
      product,
      card,
      log: { title: `Listing: ${product}`, job: jobKey({ type: 'listing', product }) },
    },
  });
  changeCard(m, card, {});
  return answer;
}

export const CARD_STEPS: Record<CardStep, (m: Manager, uid: string, card: ProductCard) => Promise<void>> = {
  async file(m, uid, { product, design }) {
    const catalogue = await loadCatalogue().catch(() => null);
    if (!catalogue?.parts.some((part) => part.kind === 'design' && part.id === design))
      return m.office.note("That design isn't in your Library anymore. Pick another one.", true);
    start(m, uid, 'file', `Make the print file: ${product}`, `Print file: ${product}`, {
      said: sysText`is making the print file on this PC (the 3D engine). It lands in your Inbox.`,
    });
  },
  async photos(m, uid, { product }) {
    const photoDl = await photoAsk(m);
    start(m, uid, 'photos', `Product photos: ${product}`, `Photos: ${product}`, {
      photoDl,
      said: sysText`is taking product photos on this PC.`,
    });
  },
  async listing(m, uid, { product }) {
    await m.office.refreshKeys().catch(() => {});
    const problem = m.whyNot(m.writer, 'listing');
    if (problem) return m.office.note(problem, true);
    if (!stepRuns(m, uid, 'listing') && m.takeJob() && writeFor(m, uid, product) !== 'gone')
      m.office.note(`${m.nameOf(m.writer)} is writing the listing. It lands in your Inbox.`);
  },
};

function start(
  m: Manager,
  uid: string,
  step: 'file' | 'photos',
  task: string,
  log: string,
  { said, ...more }: { said: string; photoDl?: boolean },
): void {
  // The card may have changed while the owner was asked a question, or on another computer.
  const card = cardNow(m, uid);
  if (!card || card[step] || stepRuns(m, uid, step) || !m.takeJob()) return;
  const bizFor = { card: uid, log: { title: log }, ...more };
  const answer = m.office.assign(MANAGER, task, [], { biz: STEP_JOB[step], bizFor });
  if (answer === 'gone') return;
  m.changed();
  m.office.note(
    answer === 'queued'
      ? `${m.nameOf(MANAGER)} is busy. "${task}" is next in the queue.`
      : `${m.nameOf(MANAGER)} ${said}`,
  );
}
