import type { MakerField } from '../channels.js';

/**
 * Short functions for the tables in this folder. They create the fields of the makers' forms. A field with `show` is
 * visible only while each field named there has one of the given values.
 */

type Show = MakerField['show'];
type Choices = Readonly<Record<string, string>> | readonly (readonly [value: string, label: string])[];

export const number = (
  key: string,
  label: string,
  value: number,
  [min, max, step]: readonly [min: number, max: number, step: number],
  unit?: string,
  show?: Show,
): MakerField => ({ key, type: 'number', label, default: value, min, max, step, unit, show });

/** If some values are whole numbers, pass pairs: in an object, those would come before all other choices. */
export const select = (
  key: string,
  label: string,
  value: string,
  choices: Choices,
  show?: Show,
): MakerField => ({
  key,
  type: 'select',
  label,
  default: value,
  options: Array.isArray(choices) ? choices : Object.entries(choices),
  show,
});

export const check = (key: string, label: string, value: boolean, show?: Show): MakerField => ({
  key,
  type: 'check',
  label,
  default: value,
  show,
});

const plain =
  (type: 'color' | 'font') =>
  (key: string, label: string, value: string, show?: Show): MakerField => ({
    key,
    type,
    label,
    default: value,
    show,
  });
export const color = plain('color');
export const font = plain('font');

const written =
  (type: 'text' | 'textarea') =>
  (
    key: string,
    label: string,
    value: string,
    max: number,
    placeholder?: string,
    show?: Show,
  ): MakerField => ({ key, type, label, default: value, max, placeholder, show });
export const text = written('text');
export const textarea = written('textarea');
