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
  type Texture,
} from 'three';
import type { Matrix } from '../../../editor/core/contract.js';
import { equal } from '../../core/parts.js';
import { byColor, type Look, type Shaded, type Surface } from '../../core/surface.js';
import { coarserOf, shadingOf } from './caches.js';
import { softMaterial } from './soft_look.js';

export const matrixOf = (m: Matrix) => new Matrix4().set(...(m as Parameters<Matrix4['set']>));

/** Materials, shared by all parts with the same look. */
export class Materials {
  private readonly made = new Map<string, Material>();
  private lamp?: Material;
  private readonly textures = new WeakMap<NonNullable<Look['picture']>, Texture>();
  readonly edgeMaterial = new LineBasicMaterial({ color: '#1f2747', transparent: true, opacity: 0.28 });

  constructor(
    private readonly light: boolean,
    private readonly changed: () => void,
  ) {}

  of(look: Look): Material {
    const { color, rough = 0.5, metal = 0, glow = false, alpha = 1, clear = alpha < 1, picture } = look;
    if (look.lit)
      return (this.lamp ??= new MeshBasicMaterial({
        vertexColors: true,
        side: DoubleSide,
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
      // Lets the edge lines show on top of the faces beside them.
      polygonOffset: true,
      polygonOffsetFactor: 1,
      polygonOffsetUnits: 1,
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
    // The editor and each copy of a part bring their own copy of the same picture. A new texture would be black until
    // it is loaded, so one with the same bytes is reused.
    let texture = this.textures.get(picture) ?? this.findTexture(picture.bytes);
    if (!texture) {
      const url = URL.createObjectURL(new Blob([picture.bytes], { type: picture.type }));
      texture = new TextureLoader().load(url, () => {
        URL.revokeObjectURL(url);
        this.changed();
      });
      texture.colorSpace = SRGBColorSpace;
      texture.flipY = false;
      // Mipmaps would smear a picture's transparent border over the whole part.
      texture.generateMipmaps = false;
      texture.minFilter = LinearFilter;
      texture.userData.bytes = picture.bytes;
    }
    this.textures.set(picture, texture);
    return texture;
  }

  private findTexture(bytes: Uint8Array): Texture | undefined {
    const maps = [...this.made.values()].flatMap((material) => (material as MeshBasicMaterial).map ?? []);
    return maps.find(({ userData }) => equal(userData.bytes as Uint8Array, bytes));
  }

  /** Frees the pictures that no part shows anymore, because they take a lot of graphics memory. */
  freeUnused(worn: ReadonlySet<Material>): void {
    for (const [key, material] of this.made) {
      const { map } = material as MeshBasicMaterial;
      if (!map || worn.has(material)) continue;
      map.dispose();
      material.dispose();
      this.made.delete(key);
    }
  }
}

/** A part as it is drawn in the view. */
export class Body extends Group {
  readonly solid = new Mesh<BufferGeometry, Material[]>();
  readonly lines: LineSegments;
  surface!: Surface;
  private pictures: Body[] = [];
  private fullGeometry = new BufferGeometry();
  /** Simplified versions of the part, by their number of grid cells. */
  private readonly coarse = new Map<
    number,
    { from: ReturnType<typeof coarserOf>; geometry: BufferGeometry }
  >();
  private shading?: Shaded;
  /** The colors in view. During a brush stroke they are newer than the surface's own. */
  private shownColors: Surface['colors'] = new Uint16Array();
  private looks: Surface['looks'] = [];
  private localSphere: Sphere | null = null;

  constructor(private readonly materials: Materials) {
    super();
    this.matrixAutoUpdate = false;
    this.solid.castShadow = true;
    this.solid.receiveShadow = true;
    // Models are nearly always in view. To check that, three.js would measure the part again after every touch of a
    // brush.
    this.solid.frustumCulled = false;
    this.lines = new LineSegments(new BufferGeometry(), materials.edgeMaterial);
    this.lines.frustumCulled = false;
    this.add(this.solid, this.lines);
  }

  show(surface: Surface): void {
    if (surface === this.surface) return;
    const shading = shadingOf(surface);
    if (shading === this.shading && !surface.light && !this.surface.light) {
      // Only points or colors have changed, so the geometry can be kept.
      this.surface = surface;
      if (surface.colors !== this.shownColors || surface.looks !== this.looks) this.colors(surface);
      return this.shape(surface.places);
    }
    this.free();
    this.surface = surface;
    this.shading = shading;
    const { points, vertices, normals, uv, edges } = shading;
    const { solid, lines } = this;
    solid.geometry = this.fullGeometry = new BufferGeometry();
    solid.geometry.setAttribute('position', new BufferAttribute(new Float32Array(3 * points.length), 3));
    solid.geometry.setAttribute('normal', new BufferAttribute(normals, 3));
    if (uv) solid.geometry.setAttribute('uv', new BufferAttribute(uv, 2));
    if (surface.light) solid.geometry.setAttribute('color', litColors(surface.light, points));
    lines.visible = !surface.light;
    solid.geometry.setIndex(new BufferAttribute(new Uint32Array(vertices.length), 1));
    lines.geometry = new BufferGeometry();
    lines.geometry.setAttribute('position', new BufferAttribute(new Float32Array(3 * edges.length), 3));
    this.colors(surface);
    this.shape(surface.places);
  }

  /** Shows the pictures that lie on the part. */
  showPictures(skins: readonly Surface[]): void {
    if (skins.length === this.pictures.length && skins.every((skin, i) => skin === this.pictures[i].surface))
      return;
    for (const skin of this.pictures) {
      skin.free();
      skin.removeFromParent();
    }
    this.pictures = skins.map((surface) => {
      const skin = new Body(this.materials);
      skin.show(surface);
      skin.lines.visible = false;
      this.add(skin);
      return skin;
    });
  }

  /** Removes what a canceled brush stroke has left in the view. */
  refresh(): void {
    const { surface } = this;
    this.surface = undefined as unknown as Surface;
    this.shading = undefined;
    this.show(surface);
  }

  /** Moves the points, as a brush does. The brush updates the normals itself. */
  shape(places: Float32Array): void {
    const { points, edges } = shadingOf(this.surface);
    copyPoints(places, points, this.fullGeometry);
    copyPoints(places, edges, this.lines.geometry);
    this.fullGeometry.attributes.normal.needsUpdate = true;
    this.localSphere = null;
  }

  /** Shows other colors on the same triangles. */
  colors({ colors, looks }: Pick<Surface, 'colors' | 'looks'>): void {
    this.dropCoarse();
    this.shownColors = colors;
    this.looks = looks;
    const geometry = this.fullGeometry;
    const { index, groups } = byColor(colors, shadingOf(this.surface).vertices, looks.length);
    (geometry.index!.array as Uint32Array).set(index);
    geometry.index!.needsUpdate = true;
    geometry.clearGroups();
    for (const { look, start, count } of groups) geometry.addGroup(start, count, look);
    this.solid.material = looks.map((look) => this.materials.of(look));
  }

  /** Simplifies the part to this many grid cells along its longest side. 0 shows all triangles. */
  detail(cells: number): void {
    this.lines.visible = !cells && !this.surface.light;
    if (!cells || !this.surface.tris.length) {
      this.solid.geometry = this.fullGeometry;
      return;
    }
    const from = coarserOf(this.surface, cells);
    let coarse = this.coarse.get(cells);
    if (coarse?.from !== from) {
      if (coarse) freeCoarse(coarse.geometry);
      const { vertices, triangles } = from;
      const colors = Uint16Array.from(triangles, (triangle) => this.shownColors[triangle]);
      const { index, groups } = byColor(colors, vertices, this.solid.material.length);
      const geometry = new BufferGeometry();
      this.coarse.set(cells, (coarse = { from, geometry }));
      for (const [name, attribute] of Object.entries(this.fullGeometry.attributes))
        geometry.setAttribute(name, attribute);
      geometry.setIndex(new BufferAttribute(index, 1));
      for (const { look, start, count } of groups) geometry.addGroup(start, count, look);
    }
    this.solid.geometry = coarse.geometry;
  }

  private dropCoarse(): void {
    this.solid.geometry = this.fullGeometry;
    for (const { geometry } of this.coarse.values()) freeCoarse(geometry);
    this.coarse.clear();
  }

  /** The sphere is in world coordinates. */
  get boundingSphere(): Sphere {
    if (!this.localSphere) {
      this.fullGeometry.computeBoundingSphere();
      this.localSphere = this.fullGeometry.boundingSphere!;
    }
    return this.localSphere.clone().applyMatrix4(this.matrixWorld);
  }

  place(matrix: Matrix4): void {
    this.matrix.copy(matrix);
    this.updateMatrixWorld(true);
  }

  free(): void {
    for (const { geometry } of this.coarse.values()) geometry.dispose();
    this.coarse.clear();
    this.fullGeometry.dispose();
    this.lines.geometry.dispose();
  }
}

function copyPoints(places: Float32Array, points: Uint32Array, geometry: BufferGeometry): void {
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

/** Frees a simplified version, but not the points and normals that it shares with the full one. */
function freeCoarse(coarse: BufferGeometry): void {
  for (const name of Object.keys(coarse.attributes)) coarse.deleteAttribute(name);
  coarse.dispose();
}

const [DARK, BRIGHT] = ['#5f3210', '#fff0cf'].map((color) => new Color(color));
/** Colors like warm light that shines through white plastic: brown where the plastic is thick. */
function litColors(light: Float32Array, points: Uint32Array): BufferAttribute {
  const out = new Float32Array(3 * points.length);
  const color = new Color();
  for (let i = 0; i < points.length; i++)
    color.lerpColors(DARK, BRIGHT, light[points[i]]).toArray(out, 3 * i);
  return new BufferAttribute(out, 3);
}
