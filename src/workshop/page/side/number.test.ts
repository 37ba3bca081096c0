import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { numberField } from './number.js';

test('"32,625" is 32.625 mm on a German computer, and not 32 meters', () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de-DE');
  const onchange = vi.fn();
  render(numberField({ id: 'width', label: 'Width', value: 60, onchange }), document.body);
  const input = document.querySelector('input')!;
  input.value = '32,625';
  input.dispatchEvent(new Event('change'));
  expect(onchange).toHaveBeenCalledWith(32.625);
});
