const MOST_PARTS = 100_000;
const REPEATING = new Set(['use', 'marker', 'pattern', 'mask', 'clipPath', 'image', 'feImage']);
/** They are painted over all that an element holds, unless that says otherwise. */
const PAINT = /^(?:fill|stroke|marker(?:-start|-mid|-end)?)$/;
/** Attributes that may name another part; `to` and its kind are an animation's. */
const NAMING = /^(?:fill|stroke|marker|mask|clip-path|filter|to|from|by|values)/;

/**
 * Whether a drawing is one that can be shown. Parts that repeat parts that repeat others make billions of a few
 * kilobytes, and the page stands still while they are drawn.
 */
export function isDrawable(svg: string): boolean {
  const drawing = new DOMParser().parseFromString(svg, 'image/svg+xml');
  const kinds = Array.from(drawing.querySelectorAll('*'), ({ localName }) => localName);
  // More parts than its text has room for come from entities.
  if (!kinds.some((kind) => REPEATING.has(kind)) && kinds.length * '<g/>'.length <= svg.length) return true;
  const byId = new Map<string, Element>();
  for (const one of drawing.querySelectorAll('[id]')) if (!byId.has(one.id)) byId.set(one.id, one);
  const marked = kinds.includes('marker');
  const counts = new Map<Element, number>();

  try {
    const styles = stylesOf(drawing);
    return count(drawing.documentElement) <= MOST_PARTS;

    function count(element: Element): number {
      const known = counts.get(element);
      if (known !== undefined) return known;
      // What repeats itself has no end.
      counts.set(element, Infinity);
      const settings = settingsOf(element, styles.get(element));
      // Markers stand at each corner of a line.
      const line = marked ? (element.getAttribute('d') ?? element.getAttribute('points') ?? '') : '';
      let inside = 1 + line.length / 8;
      for (const child of element.children) inside += count(child);
      for (const [name, value] of settings) if (name.endsWith('href')) inside += repeated([value]);
      let sum = inside * (1 + paintOf(settings));
      for (const [name, value] of settings)
        if (!name.endsWith('href') && !PAINT.test(name)) sum += repeated(addressesIn(value));
      counts.set(element, sum);
      return sum;
    }
    function paintOf(settings: readonly Setting[]): number {
      return settings.reduce(
        (sum, [name, value]) => (PAINT.test(name) ? sum + repeated(addressesIn(value)) : sum),
        0,
      );
    }
    /** How much is drawn for what these addresses name. */
    function repeated(addresses: readonly string[]): number {
      let sum = 0;
      for (const id of new Set(addresses.flatMap(idsOf))) {
        const target = byId.get(id);
        if (!target || target.localName.endsWith('Gradient')) continue;
        let paint = 1;
        for (let above = target.parentElement; above; above = above.parentElement)
          paint += paintOf(settingsOf(above, styles.get(above)));
        sum += paint * count(target);
      }
      return sum;
    }
  } catch {
    // Nested deeper than any drawing, or written so that nobody sees what it repeats.
    return false;
  }
}

/** What stands in url(), and what an animation lists. */
function addressesIn(value: string): string[] {
  const urls = [...value.matchAll(/url\(\s*(?:"([^"]*)|'([^']*)|([^)]*))/gi)];
  return [...urls.map(([, double, single, bare]) => double ?? single ?? bare!), ...value.split(';')];
}

/** All that follows the #, as it is written and as a browser reads it: an id may hold any letter. */
function idsOf(address: string): string[] {
  if (!address.includes('#')) return [];
  const written = address.slice(address.indexOf('#') + 1);
  const read = written
    .trimEnd()
    .replace(/[\t\r\n]/g, '')
    .replace(/(?:%[\da-f]{2})+/gi, decodeURIComponent);
  return [written, read];
}

type Setting = readonly [name: string, value: string];

/** What an element says about itself that names another. */
function settingsOf(element: Element, styles: string | undefined): Setting[] {
  const found = styles ? declarations(styles) : [];
  for (const { name, value } of element.attributes)
    if (name === 'style') found.push(...declarations(value));
    else if (NAMING.test(name)) found.push([name, plain(value)]);
    // A picture may lie in a Windows folder.
    else if (name.endsWith('href'))
      found.push([name, plain(value.replace(/^[^#]*/, (file) => file.replaceAll('\\', '/')))]);
  return found;
}

function declarations(styles: string): Setting[] {
  if (!/[#\\]|data:/i.test(styles)) return [];
  return plain(styles)
    .split(';')
    .map((one) => {
      const colon = one.indexOf(':');
      return [one.slice(0, colon).trim().toLowerCase(), one.slice(colon + 1)];
    });
}

/** Neither letters written as numbers nor a drawing within the drawing. */
function plain(value: string): string {
  if (/\\|data:image\/svg/i.test(value.replace(/[\t\r\n]/g, ''))) throw new Error('hidden');
  return value;
}

/** What its style sheets say about each element. */
function stylesOf(drawing: Document): Map<Element, string> {
  const found = new Map<Element, string>();
  for (const { textContent } of drawing.querySelectorAll('style')) {
    const sheet = textContent.replace(/\/\*[^]*?\*\//g, '');
    for (const [, before, styles] of sheet.matchAll(/([^{}]*)\{([^{}]*)\}/g)) {
      // An @import may stand before it.
      const selector = before!.split(';').at(-1)!.trim();
      if (!/url|\\/i.test(styles!) || selector === '@font-face') continue;
      for (const element of drawing.querySelectorAll(selector))
        found.set(element, `${found.get(element) ?? ''};${styles}`);
    }
  }
  return found;
}
