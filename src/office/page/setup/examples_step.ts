import { fill, h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { SAMPLES, TEMPLATES } from '../../core/templates/index.js';
import { track } from '../frame/notices.js';
import { pic } from '../room/agents.js';
import { chosenType, nameBox } from './business_step.js';
import type { Step } from './step.js';

const cards = h('div.setup-examples');

export const examplesStep: Step = {
  title: "Here's what your team makes for you",
  body: h(
    'section.stack',
    h(
      'p.hint',
      'Examples of what your agents write. Once your AI is connected, your team writes these for your business in ' +
        'about a minute.',
    ),
    cards,
  ),
  foot: (ways) => [
    button('Back', () => ways.go(1)),
    button('Connect my AI', () => ways.go(3), 'primary push'),
  ],
};

export function drawExamples(): void {
  track('setup:demo');
  const type = chosenType();
  const { agents } = TEMPLATES[type];
  const name = nameBox.value.trim() || 'Your business';
  fill(
    cards,
    SAMPLES[type].map(([id, title, text]) =>
      h(
        'article.card',
        h(
          'div.entry-head',
          h('img.portrait', { src: pic(id), alt: '' }),
          h('div.grow', h('strong', title), h('p.hint', `by your ${agents[id]?.[0] ?? 'agent'}`)),
          h('span.tag', 'Example'),
        ),
        h('p.setup-text', text.replaceAll('{biz}', name)),
      ),
    ),
  );
}
