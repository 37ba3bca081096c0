import { glb, type Triangle } from '../../build/demo/vase.js';

type P3 = Triangle[0];
const AROUND = 28;

/**
 * Returns the model that stand-in 3D services deliver: a bird made of closed shapes. It is about a meter tall, like
 * the files of the real services.
 */
export function sculpture(): Buffer {
  return glb([
    ...egg([0, 0, 380], [250, 330, 290]),
    ...egg([0, -190, 700], [170, 180, 170]),
    ...egg([0, -390, 690], [45, 90, 40]),
    ...egg([0, 400, 480], [90, 210, 50]),
    ...egg([0, 0, 60], [210, 210, 60]),
  ]);
}

function egg([x, y, z]: P3, [rx, ry, rz]: P3): Triangle[] {
  const at = (up: number, turn: number): P3 => {
    const tilt = (Math.PI * up) / (AROUND / 2);
    const way = (2 * Math.PI * (turn % AROUND)) / AROUND;
    const flat = Math.sin(tilt);
    return [x + rx * flat * Math.cos(way), y + ry * flat * Math.sin(way), z - rz * Math.cos(tilt)];
  };
  const out: Triangle[] = [];
  for (let up = 0; up < AROUND / 2; up++)
    for (let turn = 0; turn < AROUND; turn++) {
      const [a, b, c, d] = [at(up, turn), at(up, turn + 1), at(up + 1, turn + 1), at(up + 1, turn)];
      if (up) out.push([a, b, c]);
      if (up < AROUND / 2 - 1) out.push([a, c, d]);
    }
  return out;
}
