/** What a neighbouring feature draws itself: it hands out safe markup only. */
export function markup(html = ''): Node[] {
  if (!html) return [];
  const template = document.createElement('template');
  template.innerHTML = html;
  return [...template.content.childNodes];
}
