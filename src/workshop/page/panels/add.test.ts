import { expect, test } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import { add } from './add.js';

test('a pasted sentence that is too long for a 3D text stays whole in its field', () => {
  const show = () => draw(document.body, add.menu!());
  show();
  const field = document.querySelector('input')!;
  expect(field.maxLength).toBe(-1);
  field.value = `${'We do second chances. '.repeat(3)}14 June`;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));
  show();
  expect(document.body.textContent).toContain('"nces. 14 June" is left over.');
});
