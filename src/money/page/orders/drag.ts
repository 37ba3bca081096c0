import type { Column } from '../../core/orders.js';
import { move } from './move.js';
import { orderOf, stepOf } from '../state.js';

const TYPE = 'text/x-plm-order';

const highlight = (column: EventTarget | null, on: boolean) =>
  (column as HTMLElement | null)?.classList.toggle('over', on);

/** Makes a card draggable. The picture under the pointer is tilted, and the card itself is pale until it is dropped. */
export function dragProps(id: string): Record<string, unknown> {
  return {
    draggable: true,
    ondragstart(event: DragEvent) {
      const card = event.currentTarget as HTMLElement;
      const { dataTransfer } = event;
      if (!dataTransfer) return;
      dataTransfer.setData(TYPE, id);
      dataTransfer.effectAllowed = 'move';
      const dragImage = document.createElement('div');
      dragImage.className = 'card-in-hand';
      const copy = card.cloneNode(true) as HTMLElement;
      copy.style.width = `${card.offsetWidth}px`;
      dragImage.append(copy);
      document.body.append(dragImage);
      const { left, top } = card.getBoundingClientRect();
      dataTransfer.setDragImage(dragImage, event.clientX - left + 20, event.clientY - top + 20);
      // The browser takes the drag picture right after this event, so the copy has to exist until then.
      setTimeout(() => {
        dragImage.remove();
        card.classList.add('picked-up');
      });
    },
    ondragend: ({ currentTarget }: DragEvent) => (currentTarget as HTMLElement).classList.remove('picked-up'),
  };
}

export function dropProps(step: Column): Record<string, unknown> {
  const hasOrder = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes(TYPE) ?? false;
  return {
    ondragover(event: DragEvent) {
      if (!hasOrder(event)) return;
      event.preventDefault();
      highlight(event.currentTarget, true);
    },
    ondragleave({ currentTarget, relatedTarget }: DragEvent) {
      if (!(currentTarget as Element).contains(relatedTarget as Node | null)) highlight(currentTarget, false);
    },
    ondrop(event: DragEvent) {
      if (!hasOrder(event)) return;
      event.preventDefault();
      highlight(event.currentTarget, false);
      const order = orderOf(event.dataTransfer!.getData(TYPE));
      if (order && stepOf(order) !== step) void move(order.id, step);
    },
  };
}
