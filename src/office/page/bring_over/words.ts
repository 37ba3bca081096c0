import type { ImportOffer, ImportProgress } from '../../../ms_store/core/channels.js';

type Found = Extract<ImportOffer, { offer: true }>['found'];

const some = (n: number, what: string) => `${n} ${what}${n === 1 ? '' : 's'}`;

/** What comes over, a line for each kind. */
export function foundLines({ business, results, schedules, keys, photos }: Found): string[] {
  return [
    business ? `Your business: ${business}` : 'Your team of agents and your business details',
    some(results, 'inbox result') + (schedules > 0 ? ` and ${some(schedules, 'schedule')}` : ''),
    keys ? 'Your saved AI keys. If Windows asks for them again, enter them once more.' : '',
    photos > 0 ? some(photos, 'Library photo') : '',
    'Your settings and printers',
  ].filter(Boolean);
}

export function progressText({ done, total, bytes, totalBytes }: ImportProgress): string {
  if (done >= total) return 'Photos copied. Finishing…';
  const sizes = totalBytes >= 5_000_000 ? ` (${sizeText(bytes)} of ${sizeText(totalBytes)})` : '';
  return `Copying your Library photos: ${done} of ${total}${sizes}…`;
}

function sizeText(bytes: number): string {
  return bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.round(bytes / 1e6)} MB`;
}
