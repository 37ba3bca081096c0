/** A typical or estimated price: "$1.20", below a dollar "12¢", and never less than a cent. */
export function money(dollars: number): string {
  const cents = Math.max(1, Math.round(dollars * 100));
  return cents >= 100 ? `$${dollars.toFixed(2)}` : `${cents}¢`;
}

/** An amount as people write it: "20", "7.50". */
export const amountText = (amount: number): string =>
  Number.isInteger(amount) ? String(amount) : amount.toFixed(2);

/** A limit that the owner has set. */
export const limitText = (dollars: number): string => `$${amountText(dollars)}`;

/** What a piece of work cost. Free work shows no price, and nothing costs "$0.00". */
export function costTag(dollars: unknown): string {
  const cost = Number(dollars);
  if (!(cost > 0)) return '';
  return cost < 0.01 ? 'under 1¢' : `≈ $${cost.toFixed(2)}`;
}
