import { join } from 'node:path';
import type { FieldValue, MakerDescriptor, MakerField } from '../../src/studio/core/channels.js';
import { sanitize, valueOf, type Values } from '../../src/studio/core/values.js';
import type { Done, Job } from './engine.js';
import { jobOf, type Samples } from './samples.js';

/** Fields that the form always shows, but that change nothing unless other fields have these values. */
const TOGETHER: Record<string, Record<string, Values>> = {
  lithophane: { base_color: { shape: 'nightlight' } },
  vase_lamp: { wall: { hollow: true } },
  organizer: { desk_t: { clip_mount: 'desk' } },
  charm_bobble: { font: { name: 'Biscuit' }, name_color: { name: 'Biscuit' } },
  mascot: { font: { name: 'Foxy' }, name_color: { name: 'Foxy' } },
  ring_maker: {
    font: { engrave: 'Ava' },
    engrave_where: { engrave: 'Ava' },
    wrist_cm: { wrist: 'custom' },
  },
  text_title: { color: { style: 'glossy' } },
  fix_model: {
    bed: { fit_bed: true },
    bed_w: { fit_bed: true },
    bed_d: { fit_bed: true },
    bed_h: { fit_bed: true },
    shell: { hollow: true },
    holes: { hollow: true },
    hole_d: { hollow: true },
  },
  name_sign: { base_color: { border: true } },
};
/** Values for text fields that would refuse or ignore other text. */
const TEXTS: Record<string, string> = {
  cuts: '30, 70',
  head_length: '21',
  head_width: '17',
  head_height: '26',
  signet_text: 'AB',
  url: 'example.com/new',
};

export interface Try {
  /** What this run changes: "width = 250". */
  what: string;
  job: Job;
  /** The id of another run, whose result has to be different. */
  unlike?: string;
  /**
   * A field's key. It is enough if one of the runs with the same key differs: for example, a larger printer changes
   * nothing for a small model.
   */
  loose?: string;
  earlierInput: string;
}

/**
 * Returns runs of a maker: with its defaults, with each choice of each list, and with the smallest and largest value
 * of every other field.
 */
export function tries(maker: MakerDescriptor, samples: Samples, folder: string): Try[] {
  const byKey = new Map<string, Try>();
  const add = (what: string, values: Values, unlike?: string, loose?: string) => {
    const key = JSON.stringify([sanitize(maker, values), values.image]);
    if (byKey.has(key)) return key;
    const { earlierInput, ...job } = jobOf(maker, values, samples, join(folder, `${maker.id}-${byKey.size}`));
    byKey.set(key, { what, job: { ...job, id: key }, earlierInput, unlike, loose });
    return key;
  };
  add('defaults', {});
  if (maker.needs === 'image') {
    // In one color, so that only the shape differs. Not as a cookie cutter, which has the same outline for both.
    const [one, other] = samples.badges.map((image) => ({ kind: 'sign', own_color: false, image }));
    add('another picture', other!, add('a badge', one!));
  }
  for (const field of maker.fields) {
    const base = { ...shownBy(maker, field), ...TOGETHER[maker.id]?.[field.key] };
    const others = changes(field, sanitize(maker, base)[field.key]);
    const first = add(`${Object.keys(base).join(', ') || 'defaults'} set`, base);
    const loose = field.type === 'number' || field.key === 'bed' ? field.key : undefined;
    for (const value of others)
      add(`${field.key} = ${String(value)}`, { ...base, [field.key]: value }, first, loose);
  }
  return [...byKey.values()];
}

/** Returns the values of other fields that make the form show this one. */
function shownBy(maker: MakerDescriptor, field: MakerField): Values {
  const out: Values = {};
  for (const [key, allowed] of Object.entries(field.show ?? {})) {
    const list = [allowed].flat();
    const other = maker.fields.find((one) => one.key === key)!;
    if (!list.includes(other.default ?? '')) out[key] = list[0];
    Object.assign(out, shownBy(maker, other));
  }
  return out;
}

function changes(field: MakerField, now: FieldValue): FieldValue[] {
  const { type, min = 0, max = 100, key } = field;
  if (type === 'select') return (field.options ?? []).map(valueOf).filter((value) => value !== now);
  if (type === 'number') return [min, max].filter((value) => value !== now);
  if (type === 'check') return [!now];
  if (type === 'color') return [now === '#12ab9f' ? '#b0123c' : '#12ab9f'];
  if (type === 'font') return [now === 'bebas' ? 'lobster' : 'bebas'];
  return [TEXTS[key] ?? 'Zoë & <b>'];
}

/** Returns a line for each fault. */
export function verdict(all: readonly Try[], done: ReadonlyMap<string, Done>): string[] {
  const prints = (id: string) => {
    const found = all.find((t) => t.job.id === id);
    return `${done.get(id)?.print ?? id}${found?.earlierInput ?? ''}`;
  };
  const changed = ({ job, unlike }: Try) => unlike === undefined || prints(unlike) !== prints(job.id!);
  return all.flatMap((one) => {
    const { what, job, loose } = one;
    const answer = done.get(job.id!);
    if (!answer) return [`${what}: no answer`];
    const { reply, faults = [] } = answer;
    // An error message for the owner is fine, because not everything can be made at every size. Other errors are
    // faults.
    if (!reply.ok)
      return reply.detail || what === 'defaults' ? [`${what}: ${reply.detail ?? reply.error}`] : [];
    const isUnchanged =
      !changed(one) && !(loose && all.some((other) => other.loose === loose && changed(other)));
    return [...faults, ...(isUnchanged ? ['changes nothing'] : [])].map((fault) => `${what}: ${fault}`);
  });
}
