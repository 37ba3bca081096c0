import { money } from '../../../base/core/money.js';
import { h } from '../../../base/page/dom.js';
import type { BusinessType } from '../../core/state.js';
import { STARTER, type Starter } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { pic } from '../room/agents.js';
import { cost, S } from '../store/office.js';

/** Five ready-made tasks that a new team does at once. */
export function starterOf(type: BusinessType): Starter[] {
  return STARTER[type];
}

/** What a typical task costs on each of these providers, all together. */
export function estimate(providers: string[]): string {
  return money(providers.reduce((sum, provider) => sum + cost(4000, 1500, 0, provider), 0));
}

/** Answers how many tasks were handed out. */
export function handOut(type: BusinessType): number {
  return starterOf(type).filter(([id, , task]) => office.assign(id, task) !== 'gone').length;
}

export function taskRow(id: string, title: string, who: string): HTMLElement {
  return h(
    'li.setup-task',
    {},
    h('img.portrait', { src: pic(id), alt: '' }),
    h('div.grow', {}, h('strong', {}, title), h('p.hint', {}, who)),
  );
}

/** The business type of the office, for what is drawn before another one is saved. */
export const officeType = (): BusinessType => S.settings.biz.type;
