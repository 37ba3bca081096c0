import { modelSize } from '../../base/core/model_size.js';
import { attempt } from '../../base/page/attempt.js';
import type { RunningJob } from '../../office/core/job.js';
import type { InboxItem } from '../../office/core/state.js';
import { askAgent, type ManagerEnd } from '../../office/page/api.js';
import { clean, cleanPhrase, listingText, rank } from '../../kwresearch/core/kwrules.js';
import { checkMarket, writeListing } from '../../kwresearch/page/api.js';
import type { LibraryPart } from '../../parts/core/catalogue.js';
import { loadCatalogue } from '../../parts/page/api.js';
import { weekReport } from '../core/report.js';
import { parseScript, scriptInWords, scriptPrompt, scriptText } from '../core/script.js';
import { cardNow, changeCard } from './cards.js';
import { markDone } from './marks.js';
import { back, type Manager } from './manager.js';

const productOf = (job: RunningJob): string => clean(job.bizFor?.product, 80);

/**
 * Describes a Library design for the AI, so that the listing doesn't need a [placeholder] for its size. `changed` is
 * the design's model, if the owner has changed it.
 */
function factsOf({ name, blurb = '', note, params }: LibraryPart, changed?: InboxItem): string {
  const sizes = params.flatMap((one) =>
    one.type === 'number' ? [`${one.label} ${one.default}${one.unit ? ` ${one.unit}` : ''}`] : [],
  );
  const size = changed?.model?.size;
  const sizeText = changed
    ? size &&
      `It is ${modelSize(size)} (width × depth × height). Of a set or box, that is all its pieces side by side, not one of them.`
    : sizes.length > 0 && `As it comes: ${sizes.join(', ')}.`;
  return [`${name}. ${blurb}`, note, sizeText].filter(Boolean).join(' ');
}

/** Writes an Etsy listing. Prices from the web are included if Live Research is available. */
export async function doListing(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const product = productOf(job);
  const about = { jobId: job.aiId!, product, place: 'etsy' };
  const market = await checkMarket(m.office, id, about, false, m.looksUp(id));
  if ((!market.ok && market.stopped) || job.stopAsked) return { stopped: true };
  const notes = market.ok ? market.brief : '';

  const card = () => cardNow(m, job.bizFor?.card ?? '');
  const designNow = () => card()?.design;
  const design = designNow();
  const catalogue = design ? await loadCatalogue().catch(() => null) : null;
  const part = catalogue?.parts.find(({ id }) => id === design);
  // The chosen design counts, not the idea: somebody who typed "pumpkin" may have picked a ghost.
  const keyword = cleanPhrase(part?.name ?? product);
  const ranked = rank([{ keyword, searches: null, listings: null }]);
  const model = m.item(card()?.modelUid ?? '');
  const { version = 1 } = model ?? {};
  const facts = part ? factsOf(part, version > 1 ? model : undefined) : '';
  const written = await writeListing(m.office, id, { ...about, ranked, notes, facts });
  const cost = written.cost + market.cost;
  if (!written.ok) return written.stopped ? { stopped: true } : { error: written.error!, cost };

  const { listing, fixes, inTok, outTok } = written;
  const checks = fixes.length ? `\nChecked by Pelmora:\n${fixes.map((fix) => `- ${fix}`).join('\n')}\n` : '';
  const item = m.result(id, `Etsy listing: ${product}`, {
    text: listingText(listing, 'etsy', market.ok ? market.at : undefined) + checks,
    inTok,
    outTok,
    cost,
    sources: market.ok ? market.sources : [],
    checked: notes !== '',
    kindNote: 'listing',
  });
  return {
    items: [item],
    after() {
      markDone(m, job);
      const listing = design === designNow();
      changeCard(m, job.bizFor?.card, {
        listing,
        listingUid: item.uid,
        listingFor: design,
        listingOf: version,
      });
    },
  };
}

export async function doScript(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const product = productOf(job);
  const prompt = scriptPrompt(product, m.prints);
  const answer = await askAgent(m.office, id, { jobId: job.aiId!, rules: prompt.system, task: prompt.task });
  const { inTok, outTok, cost } = answer;
  if (!answer.ok) return answer.stopped ? { stopped: true } : { error: answer.error!, cost };
  const read = parseScript(answer.text);
  const inWords = read.ok ? null : scriptInWords(answer.text);
  if (!read.ok && !inWords) return { error: read.error, cost };
  const script = read.ok ? { text: scriptText(read.script, product), fixes: read.fixes } : inWords!;
  const text = [
    script.text,
    script.fixes.length ? `Checked by Pelmora: ${script.fixes.join(' ')}` : '',
    'Text only: film it, then post it yourself.',
  ];
  const made = { text: text.filter(Boolean).join('\n\n'), inTok, outTok, cost };
  return { items: [m.result(id, `Video script: ${product}`, made)], after: () => markDone(m, job) };
}

/** Makes the weekly report, without the AI. */
export async function doWeek(m: Manager, id: string): Promise<ManagerEnd> {
  const week = await attempt(back.week());
  const jobsDone = m.doneSince(7).filter(({ elsewhere }) => !elsewhere).length;
  // `weekReport` takes an empty array to mean that there are numbers, but they can't be read.
  const unread: unknown = [];
  const nothing = { orders: 0, revenue: 0, items: [] };
  const numbers = !week.ok ? unread : !week.money ? null : (week.summary ?? (week.unread ? unread : nothing));
  const range = week.ok ? week.range : undefined;
  const report = weekReport(numbers, { ...range, jobsDone });
  const text = numbers !== unread && week.ok && week.warn ? `${report.text}\n\n${week.warn}` : report.text;
  const task = `Weekly report${report.range ? ` (${report.range})` : ''}`;
  return { items: [m.result(id, task, { text })] };
}
