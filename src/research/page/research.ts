import './research.css';
import type { OfficeApi } from '../../office/core/context.js';
import type { Research } from '../../office/core/research.js';
import { addFeature } from '../../office/page/api.js';
import { reportExtra, TOPICS } from '../core/report.js';
import { isOn, wants } from '../core/wants.js';
import { NO_SOURCES, RS_SYS } from '../core/wording.js';
import { findModelBox } from './find_model_box.js';
import { Live } from './live.js';
import { printHelpBox } from './print_help_box.js';
import { reportPart } from './report_part.js';
import { settingsPart } from './settings_part.js';
import { chips, noteLine, openLinks, plainSources, sourceList } from './sources.js';
import { hinted, lookUp, offHint } from './tasks.js';

const html = (element?: HTMLElement) => element?.outerHTML ?? '';

function create(office: OfficeApi): Research {
  const live = new Live(office);
  const agent = (id: string) => office.S.team[id];
  const renderReport = reportPart(live);
  const openPrintHelp = printHelpBox(live);
  globalThis.PLM_FINDMODEL = findModelBox(live);
  openLinks((...message) => office.note(...message));
  // The button is in the 3D Workshop's header, which may be created later.
  document.addEventListener('click', (event) => {
    if ((event.target as Element).closest('#wsPrintHelp')) openPrintHelp();
  });
  void live.refresh();

  return {
    ...settingsPart(live),
    available: () => live.available,
    refresh: () => live.refresh(),
    isOn(id) {
      const known = agent(id);
      return known !== undefined && isOn(known);
    },
    wants: (id, job) => wants(agent(id), job),
    lookup: (...task) => lookUp(live, ...task),
    offHint: () => offHint(live),
    hinted: () => hinted(live),
    pays: (...lookup) => live.pays(...lookup),
    chipsHtml: ({ sources }) => html(chips(sources)),
    noteHtml: ({ rsNote }) => html(noteLine(rsNote)),
    listHtml: ({ sources }, checked) => html(sourceList(sources, checked)),
    plainSources: ({ sources }) => plainSources(sources),
    schedExtra: (schedule) => reportExtra(schedule, office.S.settings.biz, live.best),
    renderReport,
    RS_SYS,
    NO_SOURCES,
  };
}

declare global {
  var PLM_RESEARCH: { create: typeof create; TOPICS: typeof TOPICS };
  /** Opens the Find me a model dialog, with words to search for. */
  var PLM_FINDMODEL: (words?: string) => void;
}
globalThis.PLM_RESEARCH = { create, TOPICS };
addFeature({ create: (office) => ({ research: create(office) }) });
