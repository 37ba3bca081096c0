import { fields, list, text } from '../../base/core/read.js';
import type { InboxItem } from '../../office/core/state.js';

export type CardStep = 'file' | 'photos' | 'listing';

export interface DesignChoice {
  id: string;
  name: string;
}

/**
 * The `biz` field of an Inbox item for a new product. `file`, `photos` and `listing` say whether that step is done.
 * Whether one is running isn't saved, see plan_item.ts.
 */
export interface ProductCard {
  type: 'product';
  product: string;
  /** The id of the chosen Library design, or an empty string if none fits. */
  design: string;
  designName: string;
  /** The designs to choose from. */
  alts: DesignChoice[];
  file: boolean;
  photos: boolean;
  listing: boolean;
  /** The Inbox items of the print file and the listing. */
  modelUid?: string;
  listingUid?: string;
  /** The design that the listing describes, and the version of its model. Without a version it's the first one. */
  listingFor?: string;
  listingOf?: number;
  photoCount?: number;
  /** The path of the listing photo on a white background. */
  clean?: string;
}

export const isDesign = (id: unknown): id is string => typeof id === 'string' && /^[a-z0-9_]{1,48}$/.test(id);

export function cardOf(item: Pick<InboxItem, 'biz'> | undefined): ProductCard | null {
  return item?.biz?.type === 'product' ? (item.biz as unknown as ProductCard) : null;
}

/** The design that the card shows. This also works before the Library's catalog is loaded. */
export function cardDesign({ design, designName, alts }: ProductCard): DesignChoice | null {
  if (!isDesign(design)) return null;
  const name = text(designName) || choices(alts).find(({ id }) => id === design)?.name || design;
  return { id: design, name: name.slice(0, 60) };
}

export function choices(alts: unknown): DesignChoice[] {
  return list(alts)
    .map(fields)
    .filter(({ id }) => isDesign(id))
    .map(({ id, name }) => ({ id: id as string, name: text(name) || (id as string) }));
}

export function productText(card: ProductCard, writing: boolean): string {
  const design = cardDesign(card);
  const made = (done: boolean) => (done ? 'made' : 'not made yet');
  return [
    `New product: ${card.product}`,
    '',
    design ? `Design: ${design.name} (from your Library)` : 'Design: no Library design matches yet.',
    `Print file: ${made(card.file)}`,
    `Product photos: ${made(card.photos)}`,
    `Listing: ${card.listing ? 'written (see your Inbox)' : writing ? 'being written' : 'not written yet'}`,
    '',
    'Nothing is posted or listed. Check each step, then publish it yourself.',
  ].join('\n');
}
