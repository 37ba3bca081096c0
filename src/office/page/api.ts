import { h } from '../../base/page/dom.js';
import { busyWhile } from '../../base/page/kit/busy.js';
import type { OfficeApi } from '../core/context.js';
import { neighbours, type Neighbours } from './neighbours.js';

export { askAgent } from './ask_agent.js';
export { neighbours, type ManagerEnd, type Neighbours } from './neighbours.js';

/** A feature's page script passes this to addFeature() once, when it loads. */
interface Feature {
  /** Buttons for the header. A button that tools/sections.ts lists moves into the Tools menu. */
  buttons?: HeaderButton[];
  /**
   * Called once, when the office's data is loaded and before the first drawing. Returns the functions that the
   * office and other features may call, as declared in `Neighbours`.
   */
  create?: (office: OfficeApi) => Partial<Neighbours> | void;
}

interface HeaderButton {
  id: string;
  label: string;
  title?: string;
  /** May return a promise, for example to load a heavy module first. The button looks busy until it settles. */
  open: () => unknown;
}

let office: OfficeApi | null = null;
const waiting: Feature['create'][] = [];

export function addFeature({ buttons = [], create }: Feature): void {
  buttons.forEach(showButton);
  if (!create) return;
  if (office) make(create, office);
  else waiting.push(create);
}

/** Creates the features that were added so far. Those added later are created at once. */
export function startFeatures(api: OfficeApi): void {
  office = api;
  for (const create of waiting.splice(0)) make(create, api);
}

/** Reports an error instead of throwing it, so that one broken feature can't keep the office from opening. */
function make(create: Feature['create'], api: OfficeApi): void {
  try {
    Object.assign(neighbours, create?.(api));
  } catch (error) {
    reportError(error);
  }
}

/** index.html already has some of these buttons, hidden until their feature has loaded. */
function showButton({ id, label, title, open }: HeaderButton): void {
  const existing = document.getElementById(id);
  const button = existing ?? h(`button.btn#${id}`, { type: 'button' }, label);
  if (title) button.title = title;
  button.addEventListener('click', () => busyWhile(button, open));
  if (existing) existing.hidden = false;
  else document.getElementById('settingsBtn')?.before(button);
}
