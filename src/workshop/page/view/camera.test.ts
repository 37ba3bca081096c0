import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Rig } from './camera.js';

test('a long model that spins stays in the picture all the way round, and fills it', () => {
  const rig = new Rig();
  rig.camera.aspect = 1.4;
  rig.camera.updateProjectionMatrix();
  // At first, the model is seen from its narrow end.
  rig.fit(
    { low: [-100, -10, 0], high: [100, 10, 5] },
    { view: [Math.PI / 2, -0.4], ease: false, allRound: true },
  );
  let widest = 0;
  for (let i = 0; i < 16; i++) {
    rig.turn(new Vector3(0, 0, 2.5), Math.PI / 8, 0);
    for (const x of [-100, 100])
      for (const y of [-10, 10]) {
        const at = new Vector3(x, y, 0).project(rig.camera);
        widest = Math.max(widest, Math.abs(at.x), Math.abs(at.y));
      }
  }
  expect(widest).toBeLessThan(1);
  expect(widest).toBeGreaterThan(0.6);
});
