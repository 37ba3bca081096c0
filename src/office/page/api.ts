import { h } from '../../base/page/dom.js';
import { busyWhile } from '../../base/page/kit/busy.js';
import type { OfficeApi } from '../core/context.js';
import { neighbours, type Neighbours } from './neighbours.js';

export { askAgent } from './ask_agent.js';
export { neighbours, type ManagerEnd, type Neighbours } from './neighbours.js';

/** What a feature's page script tells the office about itself, once, when it loads. */
interface Feature {
  /** Its buttons in the header. The Tools menu takes in those that it lists. */
  buttons?: HeaderButton[];
  /**
   * Runs once, when the office is there, before it is drawn for the first time. What it returns is what the office
   * and other features use of this one, as `neighbours` declares it.
   */
  create?: (office: OfficeApi) => Partial<Neighbours> | void;
}

interface HeaderButton {
  id: string;
  label: string;
  title?: string;
  /** May load the feature's heavy part first; the button is busy until the promise ends. */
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

/** The office is ready for its features. */
export function startFeatures(api: OfficeApi): void {
  office = api;
  for (const create of waiting.splice(0)) make(create, api);
}

/** One broken feature must not keep the office from opening. */
function make(create: Feature['create'], api: OfficeApi): void {
  try {
    Object.assign(neighbours, create?.(api));
  } catch (error) {
    reportError(error);
  }
}

/** Some buttons have their place in the page already, hidden until there is something to open. */
function showButton({ id, label, title, open }: HeaderButton): void {
  const there = document.getElementById(id);
  const button = there ?? h(`button.btn#${id}`, { type: 'button' }, label);
  if (title) button.title = title;
  button.addEventListener('click', () => busyWhile(button, open));
  if (there) there.hidden = false;
  else document.getElementById('settingsBtn')?.before(button);
}
