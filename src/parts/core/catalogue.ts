import type { TextRoom } from '../../base/core/lettering.js';

/** The Library's catalogue, as the 3D engine's parts describe themselves. Readers treat it as read-only. */
export interface PartsCatalogue {
  ref_height: number;
  categories: PartCategory[];
  starter_categories: { id: string; label: string }[];
  parts: LibraryPart[];
  /** The shapes that a new model can begin with; `cat` is one of the starter categories. */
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
  /** "design" is printed for itself; the others go onto a figure. */
  kind: 'design' | 'wear' | 'attach' | 'hold' | 'base';
  pair: boolean;
  align?: true;
  color: string;
  params: PartParam[];
  /** The font of its words where no setting picks it. */
  lettering?: string;
  blurb?: string;
  note?: string;
  /** The picture is assets/parts/<id>.jpg in the page's folder. */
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
        /** With an empty default: what only the pictures show, such as a phone number. */
        sample?: string;
      })
  | Param<'check', boolean>
  | (Param<'photo', ''> & { secret: true })
  | Param<'font', string>;
