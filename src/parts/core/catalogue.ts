import type { TextRoom } from '../../base/core/lettering.js';

/**
 * The Library's catalogue. It is generated from the descriptions of the 3D engine's parts. Don't change it, because
 * everyone shares one object.
 */
export interface PartsCatalogue {
  ref_height: number;
  categories: PartCategory[];
  starter_categories: { id: string; label: string }[];
  parts: LibraryPart[];
  /** The shapes that a new model can start with. `cat` is the id of a starter category. */
  starters: { id: string; name: string; cat: string; thumb: boolean }[];
}

export interface PartCategory {
  id: string;
  label: string;
  subs: string[];
  group?: 'designs';
}

export interface LibraryPart {
  id: string;
  name: string;
  cat: string;
  sub: string | null;
  /** "design" is printed on its own. All others belong to a figure. */
  kind: 'design' | 'wear' | 'attach' | 'hold' | 'base';
  pair: boolean;
  align?: true;
  color: string;
  params: PartParam[];
  /** The font of its text, if no setting chooses one. */
  lettering?: string;
  blurb?: string;
  note?: string;
  /** Whether there is a picture, assets/parts/<id>.jpg in the page's folder. */
  thumb: boolean;
}

interface Param<T extends string, V> {
  key: string;
  label: string;
  type: T;
  default: V;
  hint?: string;
}

export type PartParam =
  | (Param<'number', number> & { min: number; max: number; step: number; unit?: string })
  | (Param<'select', string> & { options: [value: string, label: string][] })
  | Param<'color', string>
  | (Param<'text', string> &
      TextRoom & {
        max: number;
        placeholder?: string;
        /** If the setting is empty by default: an example for the Library's picture, such as a phone number. */
        sample?: string;
      })
  | Param<'check', boolean>
  | (Param<'photo', ''> & { secret: true })
  | Param<'font', string>;
