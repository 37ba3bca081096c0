import { expect, test } from 'vitest';
import type { Surface } from '../../core/surface.js';
import { Body, Materials } from './body.js';

test('a stroke shows on a model that is drawn with fewer triangles', () => {
  const surface: Surface = {
    places: new Float32Array([0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0, 9]),
    tris: new Uint32Array([0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3]),
    colors: new Uint16Array(4),
    looks: [{ color: '#ffffff' }],
  };
  const body = new Body(new Materials(true, () => {}));
  body.show(surface);
  body.detail(8);
  body.colors({ colors: new Uint16Array([0, 0, 1, 0]), looks: [...surface.looks, { color: '#d8392b' }] });
  body.detail(8);
  expect(body.solid.geometry.groups).toMatchObject([
    { materialIndex: 0, count: 9 },
    { materialIndex: 1, count: 3 },
  ]);
});
