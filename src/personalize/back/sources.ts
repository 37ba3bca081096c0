import type { PartsCatalogue } from '../../parts/core/catalogue.js';
import type { MakerDescriptor, MakerField } from '../../studio/core/channels.js';
import { isTextField, nameShape, type OfferSource, type Setting } from '../core/source.js';
import type { Shape } from '../core/tables.js';

/**
 * The makers (tools of the 3D Studio) that need only settings, and no picture or model. Each value of their setting
 * `kind` is sold as a separate product, under the name given here.
 */
const MAKERS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  name_sign: {
    keychain: 'Name keychain',
    sign: 'Name sign',
    cake_topper: 'Cake topper',
    name_plate: 'Desk name plate',
  },
  ring_maker: { ring: 'Ring', bangle: 'Bangle' },
};

type Library = Pick<PartsCatalogue, 'categories' | 'parts'>;

export function listSources(makers: readonly MakerDescriptor[], library: Library | null): OfferSource[] {
  return [...makers.flatMap(variantsOf), ...(library ? designsOf(library) : [])];
}

function variantsOf({ id, title, fields }: MakerDescriptor): OfferSource[] {
  const variants = Object.hasOwn(MAKERS, id) ? MAKERS[id] : {};
  return Object.entries(variants).map(([kind, name]) => ({
    key: `maker:${id}:${kind}`,
    kind: 'maker',
    ref: id,
    name,
    group: 'Names & signs',
    cat: title,
    fixed: { kind },
    fields: cleanFields(fields),
    shape: guessShape('maker', id, { kind }),
  }));
}

function designsOf({ categories, parts }: Library): OfferSource[] {
  const group = new Map(categories.map(({ id, label }) => [id, label]));
  return parts
    .filter(
      ({ id, kind, params }) =>
        kind === 'design' &&
        /^[a-z0-9_]{1,48}$/.test(id) &&
        params.length > 0 &&
        // A photo setting needs a picture from the seller, which an offer can't contain.
        params.every(({ type }) => type !== 'photo'),
    )
    .map(({ id, name, cat, sub, params, lettering }) => {
      const fields = cleanFields(
        params.map((param) =>
          'sample' in param && param.sample ? { ...param, default: param.sample } : param,
        ) as readonly MakerField[],
      );
      return {
        key: `design:${id}`,
        kind: 'design',
        ref: id,
        name: (name || id).slice(0, 60),
        group: group.get(cat) ?? 'Library',
        cat: sub ?? '',
        fixed: {},
        fields,
        shape: guessShape('design', id, {}, `${cat}/${sub ?? ''}`),
        text: fields.some(isTextField),
        lettering,
      };
    });
}

function cleanFields(given: readonly MakerField[]): Setting[] {
  return given
    .filter(({ key }) => /^[a-z0-9_]{1,40}$/.test(key))
    .map(({ key, label, type, options, default: usual, ...more }) => ({
      ...more,
      key,
      label: (label || key).slice(0, 60),
      type: type || 'text',
      default: usual,
      options: options?.map((option): [string, string] =>
        typeof option === 'object'
          ? [String(option[0]), String(option[1] ?? option[0])]
          : [String(option), String(option)],
      ),
    }));
}

/** The preview shape of a design, by words in its id or its category. */
const LOOKS: readonly (readonly [RegExp, Shape])[] = [
  [/^coaster/, 'coaster'],
  [/^(mug|cup|glass|tumbler|stein|koozie|sleeve|wine)/, 'mug'],
  [/^ornament/, 'ornament'],
  [/^topper/, 'topper'],
  // A name necklace consists of its letters. "bubble" is the shape that can be drawn without a base.
  [/^necklace/, 'bubble'],
  [/^(charm|pendant|bracelet|medal|badge|pins?$)/, 'charm'],
  [/^(keychain|tag|zipper|keyring)/, 'tag'],
  [/^(sign|plaque|plate|marker|number)/, 'sign'],
];
const lookOf = (words: string) =>
  LOOKS.find(([look]) => words.split(/[^a-z]+/).some((word) => look.test(word)))?.[1];

export function guessShape(
  kind: OfferSource['kind'],
  ref: string,
  fixed: Readonly<Record<string, unknown>>,
  place = '',
): Shape {
  if (kind === 'design') {
    if (/name_plate|desk_name/.test(ref)) return 'plate';
    // The last two words of the id count more than the category. Only the id can make the shape a mug, because the
    // categories with mugs also have other things, such as "wall_mug_peg_rack".
    const [last = '', before = ''] = ref.split('_').reverse();
    const own = lookOf(last) ?? lookOf(before);
    const near = own ?? lookOf(place.toLowerCase());
    return near === 'mug' && !own ? 'card' : (near ?? 'card');
  }
  return ref === 'name_sign' ? nameShape(fixed) : 'charm';
}
