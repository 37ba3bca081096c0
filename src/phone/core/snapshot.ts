import { text } from '../../base/core/read.js';
import { forYou, mayHoldNotes, READ_FIRST } from '../../office/core/for_you.js';
import type { AgentRuntime, ResearchSource } from '../../office/core/job.js';
import { madeBy } from '../../office/core/made_by.js';
import type { InboxItem, OfficeState } from '../../office/core/state.js';
import { isThumb } from '../../office/core/thumb.js';
import type { PhoneItem, PhoneSnapshot } from './messages.js';

/** Builds what phones see of the office. */

const MOST_ITEMS = 40;
const MOST_THUMBS = 8;
const MOST_SOURCES = 8;

/**
 * How many characters of a task and its result are sent: `short` in the list, `middle` when the result is new, and
 * `whole` when it is opened on the phone.
 */
const LENGTHS = {
  short: { task: 220, text: 360 },
  middle: { task: 4000, text: 6000 },
  whole: { task: 4000, text: 60_000 },
};

type Office = Pick<OfficeState, 'team' | 'inbox' | 'settings' | 'usage'>;
type AgentNow = Pick<AgentRuntime, 'state' | 'job' | 'queue' | 'pendingWalk'>;

/** Returns why a model can't be printed as it is, in the words of the Inbox, or an empty string if it can. */
export type TroubleOf = (model: NonNullable<InboxItem['model']>) => string;

export function itemForPhone(
  item: InboxItem,
  team: OfficeState['team'],
  size: keyof typeof LENGTHS,
  troubleOf: TroubleOf,
): PhoneItem {
  const most = LENGTHS[size];
  const plain = !item.kind && !item.error;
  const sources = plain ? sourcesOf(item.sources ?? []) : [];
  const { model } = item;
  const { work, notes } = plain
    ? forYou(item.text)
    : { work: item.text, notes: item.kind === '3d' && model?.stl ? troubleOf(model) : '' };
  const ownerNotes = [mayHoldNotes(item) && READ_FIRST, notes].filter(Boolean).join('\n\n');
  const fullText = ownerNotes ? `${work}\n\nFor you:\n${ownerNotes}` : work;
  const sent = fullText.slice(0, most.text);
  return {
    uid: item.uid,
    id: item.id,
    agent: madeBy(item, team),
    ...(item.by === 'you' && { by: item.by }),
    task: item.task.slice(0, most.task),
    ...(plain && item.rsNote && { rsNote: item.rsNote.slice(0, 300) }),
    ...(sources.length > 0 && (size === 'short' ? { srcs: sources.length } : { sources })),
    text: sent,
    ...(work.length < sent.length && { work: work.length }),
    full: fullText.length <= most.text,
    at: item.at,
    status: item.status ?? '',
    error: item.error === true,
    kind: item.kind ?? '',
    cost: rounded(item.cost ?? 0, 3),
    files: item.files.length,
    thumb: item.kind && item.kind !== 'biz' && isThumb(item.thumb) ? item.thumb : null,
    model:
      item.kind === '3d' && model
        ? {
            size: model.size ?? null,
            faces: model.faces ?? 0,
            stl: Boolean(model.stl),
            openEdges: model.openEdges ?? 0,
          }
        : null,
  };
}

function sourcesOf(sources: readonly ResearchSource[]): { title: string; domain: string; url: string }[] {
  return sources
    .filter(({ url }) => text(url).length <= 2000 && /^https?:\/\//i.test(text(url)))
    .slice(0, MOST_SOURCES)
    .map(({ title, domain, url }) => ({
      title: (text(title) || text(domain)).slice(0, 120),
      domain: text(domain).slice(0, 80),
      url,
    }));
}

export function officeForPhone(
  { team, inbox, settings, usage }: Office,
  ids: readonly string[],
  agents: Readonly<Record<string, AgentNow>>,
  troubleOf: TroubleOf,
): PhoneSnapshot {
  let thumbs = 0;
  return {
    t: 'state',
    caps: ['want', 'files'],
    biz: settings.biz.name ?? '',
    boss: settings.boss === 'man' ? 'man' : 'woman',
    spend: { cost: rounded(usage.cost, 2), budget: settings.budget },
    agents: ids.map((id) => {
      const { name, role, instr, t3d, web } = team[id]!;
      const { job, queue } = agents[id]!;
      return {
        id,
        name,
        role,
        instr: instr.slice(0, 300),
        t3d: t3d === true,
        web: web === true,
        ...stateOf(agents[id]!),
        task: job?.task.slice(0, 160) ?? '',
        queue: queue.length,
      };
    }),
    inbox: inbox.slice(0, MOST_ITEMS).map((item) => {
      const short = itemForPhone(item, team, 'short', troubleOf);
      return short.thumb && ++thumbs > MOST_THUMBS ? { ...short, thumb: null } : short;
    }),
  };
}

function stateOf({ state, job, pendingWalk }: AgentNow): Pick<PhoneSnapshot['agents'][0], 'state' | 'label'> {
  if (state === 'working')
    return job?.kind === 'model'
      ? { state: 'building', label: 'Building in 3D' }
      : { state, label: 'Working' };
  if (state === 'delivering') return { state, label: 'Bringing it to you' };
  if (state === 'returning') return { state, label: 'Heading back' };
  return pendingWalk ? { state: 'done', label: 'Done' } : { state: 'idle', label: 'At their desk' };
}

const rounded = (value: number, digits: number) => Number(value.toFixed(digits));
