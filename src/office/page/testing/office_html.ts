import html from '../index.html?raw';

/** Loads the body of index.html into the test's document. */
export function officeHtml(): void {
  document.body.innerHTML = html.slice(html.indexOf('<body>') + 6, html.indexOf('</body>'));
}
