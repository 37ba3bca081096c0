import type { OrderItem } from '../../core/orders.js';

interface Sorted {
  items: OrderItem[];
  /** The codes that could belong to any of the items. */
  left: string[];
}

/**
 * The order's items with all codes that are theirs. The note's codes name no item. One typed there replaces a code that
 * can't be read; else it belongs to the only item, or to the only one that nothing else says how to print.
 */
export function withNotesCodes(
  { items, codes }: { items: readonly OrderItem[]; codes: readonly string[] },
  isRead: (code: string) => boolean,
  hasFile: (item: OrderItem) => boolean,
): Sorted {
  const carried = new Set(items.flatMap((item) => item.codes));
  const left = codes.filter((code) => !carried.has(code));
  const good = left.filter(isRead);
  const mended = items.map((item) => ({
    ...item,
    codes: item.codes.map((code) => {
      const other = isRead(code) ? undefined : good.shift();
      if (other !== undefined) left.splice(left.indexOf(other), 1);
      return other ?? code;
    }),
  }));
  if (left.length === 0) return { items: mended, left };
  const open = mended.length === 1 ? mended : mended.filter((item) => !item.codes.length && !hasFile(item));
  const [only, ...others] = open;
  if (!only || others.length > 0) return { items: mended, left };
  only.codes = [...only.codes, ...left];
  return { items: mended, left: [] };
}
