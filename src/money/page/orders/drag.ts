import type { Column } from '../../core/orders.js';
import { move } from './move.js';
import { orderOf, stepOf } from '../state.js';

const TYPE = 'text/x-plm-order';

const light = (column: EventTarget | null, on: boolean) =>
  (column as HTMLElement | null)?.classList.toggle('over', on);

/** The card in the hand is tilted; its old place pales until it is put down. */
export function dragged(id: string): Record<string, unknown> {
  return {
    draggable: true,
    ondragstart(event: DragEvent) {
      const card = event.currentTarget as HTMLElement;
      const { dataTransfer } = event;
      if (!dataTransfer) return;
      dataTransfer.setData(TYPE, id);
      dataTransfer.effectAllowed = 'move';
      const hand = document.createElement('div');
      hand.className = 'card-in-hand';
      const copy = card.cloneNode(true) as HTMLElement;
      copy.style.width = `${card.offsetWidth}px`;
      hand.append(copy);
      document.body.append(hand);
      const { left, top } = card.getBoundingClientRect();
      dataTransfer.setDragImage(hand, event.clientX - left + 20, event.clientY - top + 20);
      // The browser takes its picture when this event is over.
      setTimeout(() => {
        hand.remove();
        card.classList.add('picked-up');
      });
    },
    ondragend: ({ currentTarget }: DragEvent) => (currentTarget as HTMLElement).classList.remove('picked-up'),
  };
}

export function dropTarget(step: Column): Record<string, unknown> {
  const mine = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes(TYPE) ?? false;
  return {
    ondragover(event: DragEvent) {
      if (!mine(event)) return;
      event.preventDefault();
      light(event.currentTarget, true);
    },
    ondragleave({ currentTarget, relatedTarget }: DragEvent) {
      if (!(currentTarget as Element).contains(relatedTarget as Node | null)) light(currentTarget, false);
    },
    ondrop(event: DragEvent) {
      if (!mine(event)) return;
      event.preventDefault();
      light(event.currentTarget, false);
      const order = orderOf(event.dataTransfer!.getData(TYPE));
      if (order && stepOf(order) !== step) void move(order.id, step);
    },
  };
}
