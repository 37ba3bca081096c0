import html from '../index.html?raw';

/** Puts the office page's own markup into the test's document. */
export function officeHtml(): void {
  document.body.innerHTML = html.slice(html.indexOf('<body>') + 6, html.indexOf('</body>'));
}
