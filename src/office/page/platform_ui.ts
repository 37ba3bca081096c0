import { systemText } from '../core/system_words.js';

/** The owner's and the agents' own words. */
const OWN_WORDS = '.md, .vw-task, .vw-thread, [data-raw], [contenteditable]:not([contenteditable="false"])';
const KEPT = `${OWN_WORDS}, script, style, textarea, code, pre, canvas`;
const ATTRIBUTES = ['placeholder', 'title', 'aria-label'];

const inOwnWords = <T>(text: T) => systemText(text, plm.platform);

if (plm.platform === 'darwin' || plm.platform === 'linux') {
  document.documentElement.classList.toggle('mac', plm.platform === 'darwin');
  rewriteQuestions();
  document.title = inOwnWords(document.title);
  if (document.body) start();
  else document.addEventListener('DOMContentLoaded', start);
}

function rewriteQuestions(): void {
  const ask = {
    alert: window.alert.bind(window),
    confirm: window.confirm.bind(window),
    prompt: window.prompt.bind(window),
  };
  window.alert = (message = '') => ask.alert(inOwnWords(message));
  window.confirm = (message = '') => ask.confirm(inOwnWords(message));
  window.prompt = (message = '', ...rest) => ask.prompt(inOwnWords(message), ...rest);
}

function start(): void {
  rewrite(document.body);
  new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'childList') addedNodes.forEach(rewrite);
      else if (type === 'attributes') rewriteAttributes(target as Element);
      else rewriteText(target as Text);
    }
  }).observe(document.body, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ATTRIBUTES,
  });
}

function rewrite(root: Node): void {
  if (root instanceof Text) return rewriteText(root);
  if (!(root instanceof Element) || root.parentElement?.closest(KEPT)) return;
  rewriteAttributes(root);
  if (!root.matches(KEPT)) root.childNodes.forEach(rewrite);
}

/** Written only when it changes, so that the observer's own work comes to an end. */
function rewriteText(node: Text): void {
  const words = inOwnWords(node.data);
  if (words !== node.data && !node.parentElement?.closest(KEPT)) node.data = words;
}

function rewriteAttributes(element: Element): void {
  for (const name of ATTRIBUTES) {
    const words = element.getAttribute(name);
    const rewritten = words && inOwnWords(words);
    if (rewritten && rewritten !== words && !element.closest(OWN_WORDS))
      element.setAttribute(name, rewritten);
  }
}
