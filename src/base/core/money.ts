/** An estimated price: "$1.20", or "12¢" below a dollar. At least one cent. */
export function money(dollars: number): string {
  const cents = Math.max(1, Math.round(dollars * 100));
  return cents >= 100 ? `$${dollars.toFixed(2)}` : `${cents}¢`;
}

/** An amount without a currency sign: "20" or "7.50". */
export const amountText = (amount: number): string =>
  Number.isInteger(amount) ? String(amount) : amount.toFixed(2);

/** A limit that the owner has set, such as "$20". */
export const limitText = (dollars: number): string => `$${amountText(dollars)}`;

/** What a piece of work cost. Free work shows no price, and less than a cent is "under 1¢" rather than "$0.00". */
export function costTag(dollars: unknown): string {
  const cost = Number(dollars);
  if (!(cost > 0)) return '';
  return cost < 0.01 ? 'under 1¢' : `≈ $${cost.toFixed(2)}`;
}
