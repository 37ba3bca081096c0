import type { ImportOffer, ImportProgress } from '../../../ms_store/core/channels.js';

type Imported = NonNullable<ImportOffer['imported']>;
type Found = Extract<ImportOffer, { offer: true }>['found'];

const some = (n: number, what: string) => `${n} ${what}${n === 1 ? '' : 's'}`;

/** What would be copied, one line for each kind. */
export function foundLines({ business, results, schedules, keys, photos }: Found): string[] {
  return [
    business ? `Your business: ${business}` : 'Your team of agents and your business details',
    some(results, 'inbox result') + (schedules > 0 ? ` and ${some(schedules, 'schedule')}` : ''),
    keys ? 'Your saved AI keys. If Windows asks for them again, enter them once more.' : '',
    photos > 0 ? some(photos, 'Library photo') : '',
    'Your settings and printers',
  ].filter(Boolean);
}

/** Tells the owner after the restart whether the copy worked. */
export function importedText({ failed, skipped }: Omit<Imported, 'copied'>): string {
  if (failed > 0)
    return "Your office from the downloaded version couldn't be put in place, so nothing here was changed. Try again in Settings: the downloaded version still has everything.";
  return skipped > 0
    ? "Most of your office was brought over, but some files couldn't be put in place. Your downloaded version still has everything."
    : 'Your office from the downloaded version is here. You can uninstall the downloaded Pelmora now (Windows Settings › Apps); your files in Documents stay.';
}

export function progressText({ done, total, bytes, totalBytes }: ImportProgress): string {
  if (done >= total) return 'Photos copied. Finishing…';
  const sizes = totalBytes >= 5_000_000 ? ` (${sizeText(bytes)} of ${sizeText(totalBytes)})` : '';
  return `Copying your Library photos: ${done} of ${total}${sizes}…`;
}

function sizeText(bytes: number): string {
  return bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.round(bytes / 1e6)} MB`;
}
