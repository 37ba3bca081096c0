import { limitText } from '../../../base/core/money.js';
import { $ } from '../../../base/page/dom.js';
import { whenChanged } from '../events.js';
import { S, rollMonth } from '../state/office.js';

export function renderMeter(): void {
  rollMonth();
  const { usage, settings } = S;
  $('#meterSpent').textContent = `$${usage.cost.toFixed(2)}`;
  $('#meterLimit').textContent = `of ${limitText(settings.budget)}`;
  const meter = $('#meter');
  meter.classList.toggle('over', usage.cost >= settings.budget);
  meter.style.setProperty('--spent', String(Math.min(1, usage.cost / settings.budget || 0)));
  meter.title = `Estimated AI spend this month (all agents)${lookups()}`;
}

function lookups(): string {
  const { rs } = S.usage;
  if (!rs) return '';
  return `, incl. $${rs.cost.toFixed(2)} for ${rs.n} web ${rs.n === 1 ? 'lookup' : 'lookups'}`;
}

whenChanged('meter', renderMeter);
