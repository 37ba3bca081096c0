import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  Group,
  LinearFilter,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Sphere,
  SRGBColorSpace,
  TextureLoader,
  type Material,
  type Plane,
  type Texture,
} from 'three';
import type { Matrix } from '../../../editor/core/contract.js';
import { equal } from '../../core/parts.js';
import { byColor, type Look, type Shaded, type Surface } from '../../core/surface.js';
import { coarserOf, shadingOf } from './caches.js';
import { softMaterial } from './soft_look.js';

export const matrixOf = (m: Matrix) => new Matrix4().set(...(m as Parameters<Matrix4['set']>));

/** Materials are shared by all parts of one look. */
export class Materials {
  private readonly made = new Map<string, Material>();
  private lamp?: Material;
  private readonly textures = new WeakMap<NonNullable<Look['picture']>, Texture>();
  readonly ink = new LineBasicMaterial({ color: '#1f2747', transparent: true, opacity: 0.28 });

  constructor(
    private readonly light: boolean,
    private readonly cuts: Plane[],
    private readonly changed: () => void,
  ) {
    this.ink.clippingPlanes = cuts;
  }

  of(look: Look): Material {
    const { color, rough = 0.5, metal = 0, glow = false, alpha = 1, clear = alpha < 1, picture } = look;
    if (look.lit)
      return (this.lamp ??= new MeshBasicMaterial({
        vertexColors: true,
        side: DoubleSide,
        clippingPlanes: this.cuts,
      }));
    const key = [color, rough, metal, glow, alpha, clear, picture && this.texture(picture).uuid].join();
    let material = this.made.get(key);
    if (material) return material;
    const shared = {
      color: picture ? '#ffffff' : color,
      map: picture ? this.texture(picture) : null,
      transparent: clear,
      opacity: alpha,
      depthWrite: !clear,
      side: DoubleSide,
      // Lets the ink lines lie on top of the faces they border.
      polygonOffset: true,
      polygonOffsetFactor: 1,
      polygonOffsetUnits: 1,
      clippingPlanes: this.cuts,
      clipShadows: true,
    };
    material = this.light
      ? softMaterial(shared, rough, glow)
      : new MeshStandardMaterial({
          ...shared,
          ...(glow && { emissive: color, emissiveIntensity: 0.55 }),
          roughness: Math.max(0.22, rough),
          metalness: metal * 0.85,
        });
    this.made.set(key, material);
    return material;
  }

  private texture(picture: NonNullable<Look['picture']>): Texture {
    // The editor and every copy of a part bring the same pictures anew: until they were read again it would be black.
    let texture = this.textures.get(picture) ?? this.worn(picture.bytes);
    if (!texture) {
      const url = URL.createObjectURL(new Blob([picture.bytes], { type: picture.type }));
      texture = new TextureLoader().load(url, () => {
        URL.revokeObjectURL(url);
        this.changed();
      });
      texture.colorSpace = SRGBColorSpace;
      texture.flipY = false;
      // Smaller copies would smear a picture's clear border over the whole part.
      texture.generateMipmaps = false;
      texture.minFilter = LinearFilter;
      texture.userData.bytes = picture.bytes;
    }
    this.textures.set(picture, texture);
    return texture;
  }

  private worn(bytes: Uint8Array): Texture | undefined {
    const maps = [...this.made.values()].flatMap((material) => (material as MeshBasicMaterial).map ?? []);
    return maps.find(({ userData }) => equal(userData.bytes as Uint8Array, bytes));
  }

  /** Pictures take much room on the card: those that nothing wears any more leave it. */
  sweep(worn: ReadonlySet<Material>): void {
    for (const [key, material] of this.made) {
      const { map } = material as MeshBasicMaterial;
      if (!map || worn.has(material)) continue;
      map.dispose();
      material.dispose();
      this.made.delete(key);
    }
  }
}

/** A part in the view. */
export class Body extends Group {
  readonly solid = new Mesh<BufferGeometry, Material[]>();
  readonly lines: LineSegments;
  surface!: Surface;
  private skins: Body[] = [];
  private whole = new BufferGeometry();
  /** With fewer triangles, by how many cells they come from. */
  private readonly coarse = new Map<
    number,
    { from: ReturnType<typeof coarserOf>; geometry: BufferGeometry }
  >();
  private shading?: Shaded;
  /** As they show, which is ahead of the surface during a stroke. */
  private painted: Surface['colors'] = new Uint16Array();
  private looks: Surface['looks'] = [];
  private round: Sphere | null = null;

  constructor(private readonly materials: Materials) {
    super();
    this.matrixAutoUpdate = false;
    this.solid.castShadow = true;
    this.solid.receiveShadow = true;
    // Models are in view nearly always, and a brush would have to measure them anew with every touch.
    this.solid.frustumCulled = false;
    this.lines = new LineSegments(new BufferGeometry(), materials.ink);
    this.lines.frustumCulled = false;
    this.add(this.solid, this.lines);
  }

  show(surface: Surface): void {
    if (surface === this.surface) return;
    const shading = shadingOf(surface);
    if (shading === this.shading && !surface.light && !this.surface.light) {
      // A brush has been over it, or it has other colors: most is there already.
      this.surface = surface;
      if (surface.colors !== this.painted || surface.looks !== this.looks) this.colors(surface);
      return this.shape(surface.places);
    }
    this.free();
    this.surface = surface;
    this.shading = shading;
    const { points, vertices, normals, uv, edges } = shading;
    const { solid, lines } = this;
    solid.geometry = this.whole = new BufferGeometry();
    solid.geometry.setAttribute('position', new BufferAttribute(new Float32Array(3 * points.length), 3));
    solid.geometry.setAttribute('normal', new BufferAttribute(normals, 3));
    if (uv) solid.geometry.setAttribute('uv', new BufferAttribute(uv, 2));
    if (surface.light) solid.geometry.setAttribute('color', shining(surface.light, points));
    lines.visible = !surface.light;
    solid.geometry.setIndex(new BufferAttribute(new Uint32Array(vertices.length), 1));
    lines.geometry = new BufferGeometry();
    lines.geometry.setAttribute('position', new BufferAttribute(new Float32Array(3 * edges.length), 3));
    this.colors(surface);
    this.shape(surface.places);
  }

  /** Pictures that lie on it. */
  cover(skins: readonly Surface[]): void {
    if (skins.length === this.skins.length && skins.every((skin, i) => skin === this.skins[i].surface))
      return;
    for (const skin of this.skins) {
      skin.free();
      skin.removeFromParent();
    }
    this.skins = skins.map((surface) => {
      const skin = new Body(this.materials);
      skin.show(surface);
      skin.lines.visible = false;
      this.add(skin);
      return skin;
    });
  }

  /** Drops what a broken-off stroke left. */
  refresh(): void {
    const { surface } = this;
    this.surface = undefined as unknown as Surface;
    this.shading = undefined;
    this.show(surface);
  }

  /** New places for the same points, as a brush makes them. The shading's normals belong to the brush. */
  shape(places: Float32Array): void {
    const { points, edges } = shadingOf(this.surface);
    gather(places, points, this.whole);
    gather(places, edges, this.lines.geometry);
    this.whole.attributes.normal.needsUpdate = true;
    this.round = null;
  }

  /** New colors for the same faces. */
  colors({ colors, looks }: Pick<Surface, 'colors' | 'looks'>): void {
    this.dropCoarse();
    this.painted = colors;
    this.looks = looks;
    const geometry = this.whole;
    const { index, groups } = byColor(colors, shadingOf(this.surface).vertices, looks.length);
    (geometry.index!.array as Uint32Array).set(index);
    geometry.index!.needsUpdate = true;
    geometry.clearGroups();
    for (const { look, start, count } of groups) geometry.addGroup(start, count, look);
    this.solid.material = looks.map((look) => this.materials.of(look));
  }

  /** From how many cells across its triangles come; 0 shows every one of them. */
  detail(cells: number): void {
    this.lines.visible = !cells && !this.surface.light;
    if (!cells || !this.surface.tris.length) {
      this.solid.geometry = this.whole;
      return;
    }
    const from = coarserOf(this.surface, cells);
    let coarse = this.coarse.get(cells);
    if (coarse?.from !== from) {
      if (coarse) drop(coarse.geometry);
      const { vertices, triangles } = from;
      const colors = Uint16Array.from(triangles, (triangle) => this.painted[triangle]);
      const { index, groups } = byColor(colors, vertices, this.solid.material.length);
      const geometry = new BufferGeometry();
      this.coarse.set(cells, (coarse = { from, geometry }));
      for (const [name, attribute] of Object.entries(this.whole.attributes))
        geometry.setAttribute(name, attribute);
      geometry.setIndex(new BufferAttribute(index, 1));
      for (const { look, start, count } of groups) geometry.addGroup(start, count, look);
    }
    this.solid.geometry = coarse.geometry;
  }

  private dropCoarse(): void {
    this.solid.geometry = this.whole;
    for (const { geometry } of this.coarse.values()) drop(geometry);
    this.coarse.clear();
  }

  /** It lies wholly inside. */
  get ball(): Sphere {
    if (!this.round) {
      this.whole.computeBoundingSphere();
      this.round = this.whole.boundingSphere!;
    }
    return this.round.clone().applyMatrix4(this.matrixWorld);
  }

  place(matrix: Matrix4): void {
    this.matrix.copy(matrix);
    this.updateMatrixWorld(true);
  }

  free(): void {
    for (const { geometry } of this.coarse.values()) geometry.dispose();
    this.coarse.clear();
    this.whole.dispose();
    this.lines.geometry.dispose();
  }
}

function gather(places: Float32Array, points: Uint32Array, geometry: BufferGeometry): void {
  const attribute = geometry.attributes.position;
  const out = attribute.array as Float32Array;
  for (let i = 0; i < points.length; i++) {
    const p = 3 * points[i];
    out[3 * i] = places[p];
    out[3 * i + 1] = places[p + 1];
    out[3 * i + 2] = places[p + 2];
  }
  attribute.needsUpdate = true;
}

/** Its points and normals are those of the whole, which stays. */
function drop(coarse: BufferGeometry): void {
  for (const name of Object.keys(coarse.attributes)) coarse.deleteAttribute(name);
  coarse.dispose();
}

const [DARK, BRIGHT] = ['#5f3210', '#fff0cf'].map((color) => new Color(color));
/** Warm light through white plastic: brown where it is thick. */
function shining(light: Float32Array, points: Uint32Array): BufferAttribute {
  const out = new Float32Array(3 * points.length);
  const color = new Color();
  for (let i = 0; i < points.length; i++)
    color.lerpColors(DARK, BRIGHT, light[points[i]]).toArray(out, 3 * i);
  return new BufferAttribute(out, 3);
}
