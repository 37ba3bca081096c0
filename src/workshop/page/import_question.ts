import { h } from '../../base/page/dom.js';
import { button, tick } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import type { ImportQuestion, ImportUnit } from '../../models/core/channels.js';

const UNITS: Record<ImportUnit, string> = {
  mm: 'Millimeters',
  cm: 'Centimeters',
  inch: 'Inches',
  m: 'Meters',
  fit: 'Make it a handy size',
};

/** Asks what Pelmora has to know before it imports a file: the unit of its numbers, and whether to reduce its faces. */
export function askImport({ name, units, simplify, faces }: ImportQuestion) {
  return new Promise<{ unit?: ImportUnit; simplify?: boolean } | null>((answer) => {
    const lighter = h('input', { type: 'checkbox', checked: true });
    const choices = units?.choices.map(({ id, size }) => {
      const radio = h('input', { type: 'radio', name: 'importUnit', value: id, checked: id === units.def });
      return tick(radio, UNITS[id], `${size.join(' × ')} mm`);
    });
    const end = (given: Parameters<typeof answer>[0]) => {
      layer.remove();
      answer(given);
    };
    const layer = dialog({
      id: 'importQuestion',
      title: `Open ${name}`,
      body: h(
        'div.stack',
        choices && h('p', "The file doesn't say how big it is. Which size is right?"),
        choices,
        simplify &&
          tick(
            lighter,
            'Make it lighter',
            `It has ${faces.toLocaleString('en-US')} faces. It will look the same and turn smoothly.`,
          ),
      ),
      foot: [
        onEscape(button('Cancel', () => end(null))),
        h('button.btn.primary', { type: 'submit' }, 'Open'),
      ],
      onsubmit: () => {
        const unit = layer.querySelector<HTMLInputElement>('[name=importUnit]:checked')?.value;
        end({ ...(unit && { unit: unit as ImportUnit }), ...(simplify && { simplify: lighter.checked }) });
      },
    });
    openOver(layer);
  });
}
