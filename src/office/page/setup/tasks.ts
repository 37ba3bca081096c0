import { money } from '../../../base/core/money.js';
import { h } from '../../../base/page/dom.js';
import { STARTER, typeOf } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { pic } from '../room/agents.js';
import { cost, S } from '../state/office.js';

/** Price of one typical task on each of these providers, added up. */
export function estimate(providers: string[]): string {
  return money(providers.reduce((sum, provider) => sum + cost(4000, 1500, 0, provider), 0));
}

/** Gives the team its first tasks and returns how many were given. */
export function handOut(): number {
  // Always ask for a text. If these tasks are run again later, one of the agents may have become a 3D designer.
  const give = (id: string, task: string) => office.assign(id, task, [], { kind: 'text' });
  return STARTER[typeOf(S.settings.biz)].filter(([id, , task]) => give(id, task) !== 'gone').length;
}

export function taskRow(id: string, title: string, who: string): HTMLElement {
  return h(
    'li.setup-task',
    h('img.portrait', { src: pic(id), alt: '' }),
    h('div.grow', h('strong', title), h('p.hint', who)),
  );
}
