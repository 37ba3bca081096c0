import { fields, text } from '../../../base/core/read.js';
import { keep, kept } from '../../../base/page/kept.js';
import { chooseFirst } from './choose.js';
import { agentSel, repeat, taskBox, time, weekday } from './form.js';

const KEY = 'pelmora.task';
/**
 * Choices that are kept with a half-written task. Without them, Send would give the task to another agent or
 * run it at another time.
 */
const CHOICES = { agent: agentSel, repeat, time, weekday };

export function keepHalfWritten(): void {
  const choices = Object.entries(CHOICES).map(([name, field]) => [name, field.value]);
  keep(KEY, taskBox.value.trim() ? { task: taskBox.value, ...Object.fromEntries(choices) } : null);
}

export function bringHalfWritten(): void {
  const saved = fields(kept(KEY));
  taskBox.value = text(saved.task);
  if (!taskBox.value) return;
  for (const [name, field] of Object.entries(CHOICES)) {
    const value = text(saved[name]);
    if (field === agentSel) chooseFirst(value);
    else if (value) field.value = value;
  }
}
