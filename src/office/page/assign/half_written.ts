import { text } from '../../../base/core/read.js';
import { keep, kept } from '../../../base/page/kept.js';
import { taskBox } from './form.js';

const KEY = 'pelmora.task';

export function keepHalfWritten(): void {
  keep(KEY, taskBox.value);
}

export function bringHalfWritten(): void {
  taskBox.value = text(kept(KEY));
}
