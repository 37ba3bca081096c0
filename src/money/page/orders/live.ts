import { el, type Drawn } from '../../../base/page/draw.js';
import type { OrderView } from '../../core/channels.js';
import { shop } from '../state.js';
import { hm } from '../words.js';

/** How the order's print is going, with a bar while its printer tells how far it is. */
export function liveLine(order: OrderView): Drawn {
  const { live, sent } = order;
  const bad = sent && (live?.problem || live?.error);
  const progress = sent && !bad && !live?.idle ? live?.progress : null;
  return el(
    'div.order-live',
    { key: 'live' },
    progress != null && el('progress.progress', { value: progress / 100, 'aria-label': 'Printed' }),
    el('p', { class: bad ? 'message bad' : '' }, liveWords(order)),
  );
}

function liveWords({ live, sent, printer }: OrderView): string {
  const name = shop().printers.find(({ id }) => id === printer)?.name;
  if (!sent) return `${name ? `On ${name}` : 'Printing'} · move it to Done when it's finished`;
  if (live?.error) return `${name ?? 'The printer'}: ${live.error}`;
  if (!live?.state) return `Sent to ${name ?? 'the printer'} · checking how it's going…`;
  if (live.problem)
    return `${name ?? 'The printer'} stopped (${live.state}). Check it, then send the file again, or move the order by hand.`;
  if (live.idle)
    return `${name ?? 'The printer'} isn't printing this (${live.state}). Mark the order done if it's finished, or send the file again.`;
  return [
    live.state,
    live.progress != null && `${Math.round(live.progress)}%`,
    live.minutesLeft != null && `${hm(live.minutesLeft / 60)} left`,
  ]
    .filter(Boolean)
    .join(' · ');
}
