type P3 = [x: number, y: number, z: number];
export type Triangle = [P3, P3, P3];

const SIDES = 9;
const RINGS = 14;
/** In millimeters. */
const HEIGHT = 150;

/** Returns a vase with few, flat faces that twists as it rises. The mesh is closed, so it can be printed. */
export function vase(): Triangle[] {
  const ring = (i: number): P3[] =>
    Array.from({ length: SIDES }, (_, side) => {
      const up = i / RINGS;
      const radius = 34 + 12 * Math.sin(2 * Math.PI * 0.85 * up + 0.2);
      const turn = (2 * Math.PI * side) / SIDES + 1.1 * up;
      return [radius * Math.cos(turn), radius * Math.sin(turn), HEIGHT * up];
    });
  const triangles: Triangle[] = [];
  for (let i = 0; i < RINGS; i++) {
    const [low, high] = [ring(i), ring(i + 1)];
    for (let side = 0; side < SIDES; side++) {
      const next = (side + 1) % SIDES;
      triangles.push([low[side], low[next], high[next]], [low[side], high[next], high[side]]);
    }
  }
  const [bottom, top] = [ring(0), ring(RINGS)];
  for (let side = 0; side < SIDES; side++) {
    const next = (side + 1) % SIDES;
    triangles.push([bottom[next], bottom[side], [0, 0, 0]], [top[side], top[next], [0, 0, HEIGHT]]);
  }
  return triangles;
}

export function stl(triangles: Triangle[]): Buffer {
  const file = Buffer.alloc(84 + 50 * triangles.length);
  file.writeUInt32LE(triangles.length, 80);
  triangles.forEach((triangle, i) => {
    [normal(triangle), ...triangle].flat().forEach((n, k) => file.writeFloatLE(n, 84 + 50 * i + 4 * k));
  });
  return file;
}

export function glb(triangles: Triangle[]): Buffer {
  // glTF uses meters, with y pointing up.
  const points = triangles.flat().map(([x, y, z]) => [x / 1000, z / 1000, -y / 1000]);
  const normals = triangles.flatMap((t) => {
    const [x, y, z] = normal(t);
    return [0, 1, 2].map(() => [x, z, -y]);
  });
  const data = Buffer.from(new Float32Array([points, normals].flat(2)).buffer);
  const half = data.length / 2;
  const axis = (k: number) => points.map((p) => p[k]!);
  const json = JSON.stringify({
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0, name: 'Vase' }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0, NORMAL: 1 }, material: 0 }] }],
    materials: [{ pbrMetallicRoughness: { baseColorFactor: [0.85, 0.36, 0.2, 1], metallicFactor: 0 } }],
    accessors: [0, 1].map((view) => ({
      bufferView: view,
      componentType: 5126,
      count: points.length,
      type: 'VEC3',
      ...(view === 0 && {
        min: [0, 1, 2].map((k) => Math.min(...axis(k))),
        max: [0, 1, 2].map((k) => Math.max(...axis(k))),
      }),
    })),
    bufferViews: [0, half].map((byteOffset) => ({ buffer: 0, byteOffset, byteLength: half })),
    buffers: [{ byteLength: data.length }],
  });
  const text = Buffer.from(json.padEnd(Math.ceil(json.length / 4) * 4));
  const words = (...numbers: number[]) => Buffer.from(new Uint32Array(numbers).buffer);
  const size = 12 + 8 + text.length + 8 + data.length;
  return Buffer.concat([
    words(0x46546c67, 2, size, text.length, 0x4e4f534a),
    text,
    words(data.length, 0x004e4942),
    data,
  ]);
}

/** Returns the vase as SVG shapes in a box of 100 × 100. */
export function drawn(triangles: Triangle[]): string {
  const tilt = 0.42;
  const view = ([x, y, z]: P3): P3 => [
    x,
    y * Math.cos(tilt) - z * Math.sin(tilt),
    y * Math.sin(tilt) + z * Math.cos(tilt),
  ];
  return triangles
    .map((triangle) => ({ seen: triangle.map(view) as Triangle, light: shade(normal(triangle)) }))
    .filter(({ seen }) => normal(seen)[1] < 0)
    .sort((a, b) => depth(b.seen) - depth(a.seen))
    .map(({ seen, light }) => {
      const points = seen.map(([x, , z]) => `${50 + x * 0.55},${88 - z * 0.55}`).join(' ');
      const color = `hsl(${12 + light * 14} ${62 + light * 12}% ${26 + light * 40}%)`;
      return `<polygon points="${points}" fill="${color}" stroke="${color}" stroke-width="0.15"/>`;
    })
    .join('');
}

function depth(triangle: Triangle): number {
  return triangle[0][1] + triangle[1][1] + triangle[2][1];
}

function shade([x, y, z]: P3): number {
  return Math.max(0, Math.min(1, 0.45 - 0.5 * x - 0.35 * y + 0.35 * z));
}

function normal([a, b, c]: Triangle): P3 {
  const [u, v] = [
    [b[0] - a[0], b[1] - a[1], b[2] - a[2]],
    [c[0] - a[0], c[1] - a[1], c[2] - a[2]],
  ] as [P3, P3];
  const n: P3 = [u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]];
  const length = Math.hypot(...n) || 1;
  return [n[0] / length, n[1] / length, n[2] / length];
}
