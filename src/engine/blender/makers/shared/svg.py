"""Reads an SVG drawing as colored regions. Only plain geometry in the file itself counts: entities, external
references and scripts are never followed."""

import cmath
import colorsys
import math
import re
import time
import xml.etree.ElementTree as tree

import numpy as np
from figure.color import mixed
from kit import work
from kit.outline import rect_between, stroke
from kit.plane import borders, inside, neighbours, segments, splinters, triangulate, unsplintered, winding
from wire import Refused

from .tints import rgb

BAD = "That SVG picture can't be read. Save it again from your design app and try again."
EMPTY = 'There are no shapes in that SVG. Turn its text into outlines (or export a PNG) and try again.'
DOCTYPE = re.compile(r'<!DOCTYPE[^>\[]*(\[.*?\]\s*)?>', re.S | re.I)
NUMBER = re.compile(r'[-+]?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?')
SHAPES = ('path', 'rect', 'circle', 'ellipse', 'polygon', 'polyline', 'line')
HIDDEN = (
    'defs',
    'symbol',
    'clipPath',
    'mask',
    'marker',
    'pattern',
    'metadata',
    'title',
    'desc',
    'style',
    'script',
)
CUT_LINES = ('cut-line', 'Cut line')
"""Ids of the cut lines around stickers from Image to SVG and Cut files. They aren't part of the design."""
LONG = 'That SVG has too many lines to be worked out here. Use a PNG of it.'
BESIDE = (
    'The shapes in that SVG lie beside its page, so its picture is empty. '
    'Move them onto the page in your design app and try again.'
)
MARKERS = ('marker', 'marker-start', 'marker-mid', 'marker-end')
INHERITED = (
    'fill',
    'stroke',
    'stroke-width',
    'fill-rule',
    'clip-rule',
    'color',
    'visibility',
    'fill-opacity',
    'stroke-opacity',
    'stroke-linecap',
    'stroke-linejoin',
    'stroke-miterlimit',
    'stroke-dasharray',
    'stroke-dashoffset',
    'paint-order',
    *MARKERS,
)
OWN = (
    'opacity',
    'display',
    'clip-path',
    'mask',
    'mask-type',
    'filter',
    'transform',
    'transform-origin',
    'vector-effect',
    'stop-color',
    'stop-opacity',
)
NAMES = """
aliceblue f0f8ff antiquewhite faebd7 aqua 00ffff aquamarine 7fffd4 azure f0ffff beige f5f5dc
bisque ffe4c4 black 000000 blanchedalmond ffebcd blue 0000ff blueviolet 8a2be2 brown a52a2a
burlywood deb887 cadetblue 5f9ea0 chartreuse 7fff00 chocolate d2691e coral ff7f50 cornflowerblue 6495ed
cornsilk fff8dc crimson dc143c cyan 00ffff darkblue 00008b darkcyan 008b8b darkgoldenrod b8860b
darkgray a9a9a9 darkgreen 006400 darkgrey a9a9a9 darkkhaki bdb76b darkmagenta 8b008b
darkolivegreen 556b2f darkorange ff8c00 darkorchid 9932cc darkred 8b0000 darksalmon e9967a
darkseagreen 8fbc8f darkslateblue 483d8b darkslategray 2f4f4f darkslategrey 2f4f4f darkturquoise 00ced1
darkviolet 9400d3 deeppink ff1493 deepskyblue 00bfff dimgray 696969 dimgrey 696969 dodgerblue 1e90ff
firebrick b22222 floralwhite fffaf0 forestgreen 228b22 fuchsia ff00ff gainsboro dcdcdc ghostwhite f8f8ff
gold ffd700 goldenrod daa520 gray 808080 green 008000 greenyellow adff2f grey 808080 honeydew f0fff0
hotpink ff69b4 indianred cd5c5c indigo 4b0082 ivory fffff0 khaki f0e68c lavender e6e6fa
lavenderblush fff0f5 lawngreen 7cfc00 lemonchiffon fffacd lightblue add8e6 lightcoral f08080
lightcyan e0ffff lightgoldenrodyellow fafad2 lightgray d3d3d3 lightgreen 90ee90 lightgrey d3d3d3
lightpink ffb6c1 lightsalmon ffa07a lightseagreen 20b2aa lightskyblue 87cefa lightslategray 778899
lightslategrey 778899 lightsteelblue b0c4de lightyellow ffffe0 lime 00ff00 limegreen 32cd32 linen faf0e6
magenta ff00ff maroon 800000 mediumaquamarine 66cdaa mediumblue 0000cd mediumorchid ba55d3
mediumpurple 9370db mediumseagreen 3cb371 mediumslateblue 7b68ee mediumspringgreen 00fa9a
mediumturquoise 48d1cc mediumvioletred c71585 midnightblue 191970 mintcream f5fffa mistyrose ffe4e1
moccasin ffe4b5 navajowhite ffdead navy 000080 oldlace fdf5e6 olive 808000 olivedrab 6b8e23
orange ffa500 orangered ff4500 orchid da70d6 palegoldenrod eee8aa palegreen 98fb98 paleturquoise afeeee
palevioletred db7093 papayawhip ffefd5 peachpuff ffdab9 peru cd853f pink ffc0cb plum dda0dd
powderblue b0e0e6 purple 800080 rebeccapurple 663399 red ff0000 rosybrown bc8f8f royalblue 4169e1
saddlebrown 8b4513 salmon fa8072 sandybrown f4a460 seagreen 2e8b57 seashell fff5ee sienna a0522d
silver c0c0c0 skyblue 87ceeb slateblue 6a5acd slategray 708090 slategrey 708090 snow fffafa
springgreen 00ff7f steelblue 4682b4 tan d2b48c teal 008080 thistle d8bfd8 tomato ff6347 turquoise 40e0d0
violet ee82ee wheat f5deb3 white ffffff whitesmoke f5f5f5 yellow ffff00 yellowgreen 9acd32
""".split()
WORDS = {name: f'#{code}' for name, code in zip(NAMES[::2], NAMES[1::2])}
MOST = 20_000
"""The most shapes. A drawing with more isn't a logo."""
MOST_POINTS = 3_000_000
"""Limit for the number of points in all lines together. Elements that are drawn repeatedly count each
time."""
SPAN = 400
"""The kit works on a fixed grid, but a drawing's units may be tiny or huge. So each shape is scaled to this
size while it is processed."""
STEP = 30
"""In the limit MOST_POINTS, each element counts as much as this number of points, because it takes as long"""
MOST_DASHES = 2000
"""The most dashes in a line. Finer ones would run together in print, so the line is drawn solid."""
MOST_DRAWN = 600_000
"""The most points of all shapes together. Joining more takes minutes."""
MOST_WORK = 25
"""The most seconds of computing time. Thousands of strokes would take hours, but a PNG of them takes about a
second."""
MOST_TRIANGLES = 500_000
"""The most triangles of one shape. Only scribbles have more."""


def shapes(path):
    """Returns three things:

    - [(color, region)] in painting order, in the drawing's own units with y upwards
    - names of what the regions lack, such as live text, photos and masks
    - the lowest and the highest corner of the page, or None if it has no size
    """
    with open(path, 'rb') as file:
        data = file.read()
    text = decoded(data)
    # Old design apps write namespaces as entities. Entities are removed and never expanded.
    text = re.sub(r'\A\s*<\?xml[^>]*\?>', '', text)
    kind = re.search('<!DOCTYPE', text, re.I)
    if kind:
        whole = DOCTYPE.match(text, kind.start())
        if not whole:
            raise Refused(BAD)
        text = text[: kind.start()] + text[whole.end() :]
    text = re.sub(r'&(?!(amp|lt|gt|quot|apos|#\d+|#x[0-9a-fA-F]+);)[\w.:-]*;?', 'x', text)
    if '<!ENTITY' in text:
        raise Refused(BAD)
    try:
        root = tree.fromstring(text.strip())
    except (tree.ParseError, ValueError):
        raise Refused(BAD) from None
    reader = Reader(root)
    try:
        reader.walk(root, np.eye(3), {'fill': 'black', 'stroke': 'none', 'stroke-width': '1'}, 0)
        reader.trim()
        reader.blend()
    except (ValueError, IndexError, OverflowError, RecursionError, ZeroDivisionError):
        raise Refused(BAD) from None
    if sum(len(line) for _, region in reader.found for line in region) > MOST_DRAWN:
        raise Refused(LONG)
    if not reader.found:
        raise Refused(BESIDE if reader.beside else EMPTY)
    return reader.found, reader.lost, reader.page


def decoded(data):
    if data[:2] in (b'\xff\xfe', b'\xfe\xff'):
        return data.decode('utf-16', 'replace')
    try:
        return data.decode('utf-8-sig')
    except UnicodeDecodeError:
        return data.decode('cp1252', 'replace')


def local(tag):
    return tag.split('}')[-1] if isinstance(tag, str) else ''


class Reader:
    def __init__(self, root):
        self.ids = {e.get('id'): e for e in root.iter() if e.get('id')}
        self.rules = {}
        """For each selector: [(specificity, declarations, selectors that have to match around the shape)]."""
        self.places = set()
        sheets = [e.text for e in root.iter() if local(e.tag) == 'style' and e.text]
        for at, (names, rule) in enumerate(rule for sheet in sheets for rule in ruled(sheet)):
            for name in names:
                *around, own = re.split(r'[\s>]+', name)
                self.places.update(around)
                order = name.count('#'), name.count('.'), at
                self.rules.setdefault(own, []).append((order, rule, {*around}))
        self.left = MOST_POINTS
        self.until = time.process_time() + MOST_WORK
        self.page, self.pixel = page(root)
        self.beside = False
        self.found = []
        self.lost = []
        self.clipping = False
        """Whether a clipping path is being read, in which only shapes count."""
        self.open = []
        """The clipping paths and masks that are being read, each inside the one before."""
        self.windows = {}
        """The regions of finished clipping paths and masks, by element and position, because many shapes may
        share one."""

    def spend(self, points):
        self.left -= points
        if self.left < 0:
            raise ValueError('too much to draw')
        if time.process_time() > self.until:
            raise Refused(LONG)

    def trim(self):
        """Removes everything beside the page, because the picture doesn't show it."""
        if self.page is None or not self.found:
            return
        low, high = self.page
        window = rect_between(*low, *high)
        off = 1e-6 * max(high - low)
        kept = []
        for c, region in self.found:
            a, b = np.array(work.box(region)).reshape(2, 2)
            if (a < low - off).any() or (b > high + off).any():
                region = self.within(region, window) if (a < high).all() and (b > low).all() else []
            if region:
                kept.append((c, region))
        self.found, self.beside = kept, not kept

    def blend(self):
        """Gives transparent shapes the color that they have in the picture. Otherwise, a shadow would be
        black, and a highlight would be a hole."""
        boxes = np.array([work.box(region) for _, region in self.found]).reshape(-1, 4)
        glosses = set()
        for i, (c, region) in enumerate(self.found):
            if len(c) > 7:
                at = middle(region)
                covering = ((boxes[:i, :2] <= at) & (boxes[:i, 2:] >= at)).all(1)
                below = None
                for k in np.flatnonzero(covering)[::-1]:
                    self.spend(STEP)
                    if k not in glosses and inside(at[None], self.found[k][1])[0]:
                        below = self.found[k][0]
                        break
                solid = int(c[7:], 16) / 255
                # A highlight over a whole logo would turn all its colors into one, so it is left out.
                if below and solid < 0.5 and self.covers_others(i, below, boxes, glosses):
                    glosses.add(i)
                else:
                    self.found[i] = mixed(below or '#ffffff', c, solid), region
        self.found = [row for i, row in enumerate(self.found) if i not in glosses]

    def covers_others(self, i, below, boxes, glosses):
        """Whether a shape covers more colors than the one below its middle."""
        low, high = boxes[i, :2] - 1e-6, boxes[i, 2:] + 1e-6
        for k in np.flatnonzero(((boxes[:i, :2] >= low) & (boxes[:i, 2:] <= high)).all(1)):
            self.spend(STEP)
            c, region = self.found[k]
            if c != below and k not in glosses and inside(middle(region)[None], self.found[i][1])[0]:
                return True
        return False

    def style_of(self, e, above):
        out = {k: above[k] for k in INHERITED if k in above}
        own = {k: v for k, v in e.attrib.items() if k in INHERITED or k in OWN}
        tag, classes = local(e.tag), (e.get('class') or '').split()
        names = {'*', tag, f'#{e.get("id")}', *(f'{of}.{name}' for name in classes for of in ('', tag))}
        rules = [r for name in names for r in self.rules.get(name, ())]
        self.spend(len(rules))
        around = above.get('around', frozenset())
        for _, rule, needed in sorted(rules, key=lambda r: r[0]):
            if needed <= around:
                own.update(rule)
        own.update(declared(e.get('style') or ''))
        out.update({k: v for k, v in own.items() if v != 'inherit'})
        out['around'] = around | (names & self.places)
        out['solid'] = above.get('solid', 1) * amount(out.get('opacity'))
        return out

    def walk(self, e, m, above, depth):
        tag = local(e.tag)
        if depth > 60 or len(self.found) > MOST:
            raise ValueError('too deep')
        self.spend(STEP)
        if depth and (
            tag in HIDDEN or e.get('id') in CUT_LINES and '#ff00ff' in {x.get('stroke') for x in e.iter()}
        ):
            return
        style = self.style_of(e, above)
        if style.get('display') == 'none' or (amount(style.get('opacity')) < 0.02 and not self.clipping):
            return
        m = m @ turned(style)
        first = len(self.found)
        self.enter(e, tag, m, style, depth)
        if len(self.found) > first:
            self.clip(first, m, style)
            if self.linked(style.get('filter')) is not None:
                self.lost.append('a shadow or another effect')

    def enter(self, e, tag, m, style, depth):
        if tag == 'use':
            link = next((v for k, v in e.attrib.items() if local(k) == 'href'), '')
            target = self.ids.get(link[1:]) if link.startswith('#') else None
            if target is not None:
                m = m @ moved(length(e.get('x')), length(e.get('y')))
                if local(target.tag) == 'symbol':
                    m = m @ view(target, length(e.get('width')), length(e.get('height')))
                    for child in target:
                        self.walk(child, m, self.style_of(target, style), depth + 8)
                else:
                    self.walk(target, m, style, depth + 8)
            return
        if tag in SHAPES:
            if style.get('visibility') != 'hidden':
                self.draw(e, tag, m, style)
            return
        if tag in ('text', 'flowRoot', 'image'):
            words = ' '.join(''.join(e.itertext()).split())
            self.spend(len(words))
            inked = self.clipping or self.tint('fill', style) or self.tint('stroke', style)
            if style.get('visibility') != 'hidden' and (tag == 'image' or (words and inked)):
                self.lost.append('a picture' if tag == 'image' else f'"{words[:60]}"')
            return
        if tag == 'svg' and depth:
            m = (
                m
                @ moved(length(e.get('x')), length(e.get('y')))
                @ view(e, length(e.get('width')), length(e.get('height')))
            )
        if tag in ('svg', 'g', 'a', 'switch') and not self.clipping:
            for child in e:
                self.walk(child, m, style, depth + 1)

    def linked(self, value):
        name = re.match(r'url\(\s*["\']?#([^)"\']+)', (value or '').strip())
        return self.ids.get(name[1].strip()) if name else None

    def clip(self, first, m, style):
        """Cuts everything that was found since `first` to the element's clipping path and mask."""
        for key, tag, name in (('clip-path', 'clipPath', 'a clipping path'), ('mask', 'mask', 'a mask')):
            e = self.linked(style.get(key))
            if e is None or local(e.tag) != tag:
                continue
            window = self.window(e, m)
            if window is None:
                self.lost.append(name)
                continue
            cut = [(c, self.within(region, window)) for c, region in self.found[first:]]
            self.found[first:] = [(c, region) for c, region in cut if region]

    def window(self, e, m):
        """Returns the region that a clipping path or mask lets through. Returns None if it can't be worked
        out: it fades, contains text, depends on the size of what it cuts, or refers to itself."""
        if 'objectBoundingBox' in (e.get('clipPathUnits'), e.get('maskContentUnits')):
            return None
        if e in self.open or len(self.open) > 5:
            return None
        key = e, m.tobytes()
        if key not in self.windows:
            self.windows[key] = self.seen_through(e, m)
        return self.windows[key]

    def seen_through(self, e, m):
        outside = self.found, self.lost, self.clipping
        self.found, self.lost, self.clipping = [], [], local(e.tag) == 'clipPath'
        self.open.append(e)
        style = self.style_of(e, {'fill': 'black'})
        m = m @ turned(style)
        for child in e:
            self.walk(child, m, style, 1)
        self.clip(0, m, style)
        # Half-transparent shapes count as fully visible.
        found, lost = [(c[:7], part) for c, part in self.found], self.lost
        self.found, self.lost, self.clipping = outside
        self.open.pop()
        whole = local(e.tag) == 'clipPath' or style.get('mask-type') == 'alpha'
        if lost or not (whole or {c for c, _ in found} <= {'#ffffff', '#000000'}):
            return None
        region = []
        for c, part in found:
            if whole or c == '#ffffff':
                region = region + part
            elif region:
                region = sized(work.diff, region, part)
        return region

    def within(self, region, window):
        x0, y0, x1, y1 = work.box(region)
        a, b = segments(window)
        if not ((np.minimum(a, b) <= (x1, y1)) & (np.maximum(a, b) >= (x0, y0))).all(1).any():
            return region if inside(region[0][:1], window)[0] else []
        self.spend(len(a))
        return sized(work.inter, region, window)

    def tint(self, what, style):
        """Returns the color of a shape's fill or stroke, or None if it isn't visible."""
        paint = self.paint(style.get(what), style)
        return paint and shade(paint, style.get('solid', 1) * amount(style.get(f'{what}-opacity')))

    def paint(self, value, style):
        if (value or '').strip().startswith('url('):
            e = self.linked(value)
            if self.open:
                self.lost.append('a fade')
            if e is not None and local(e.tag) == 'pattern':
                self.lost.append('a pattern')
            return self.gradient(e, 0)
        value = (value or 'none').strip().lower()
        if value == 'currentcolor':
            value = style.get('color', 'black').strip().lower()
        return color(value)

    def gradient(self, e, depth):
        """Returns the average color of a gradient."""
        if e is None or depth > 5:
            return None
        stops = [s for s in e if local(s.tag) == 'stop']
        if not stops:
            link = next((v for k, v in e.attrib.items() if local(k) == 'href'), '')
            return self.gradient(self.ids.get(link[1:]), depth + 1) if link.startswith('#') else None
        styles = [self.style_of(s, {}) for s in stops]
        tints = [color(style.get('stop-color', 'black').strip().lower()) or '#00000000' for style in styles]
        at = np.maximum.accumulate([min(1, max(0, amount(s.get('offset') or '0'))) for s in stops])
        far = np.diff([0, *(at[1:] + at[:-1]) / 2, 1])
        solid = far * [
            amount(style.get('stop-opacity')) * int(c[7:] or 'ff', 16) / 255
            for style, c in zip(styles, tints)
        ]
        whole = solid.sum()
        if whole <= 0:
            return None
        mean = sum(rgb(c) * part for c, part in zip(tints, solid / whole))
        return shade('#' + ''.join(f'{round(v * 255):02x}' for v in mean), whole)

    def draw(self, e, tag, m, style):
        if self.clipping:
            style = {'fill': 'black', 'fill-rule': style.get('clip-rule')}
        lines = outline(e, tag, self.page)
        self.spend(sum(len(p) for p, _ in lines))
        flip = np.diag([1, -1, 1]) @ m
        place = lambda line: line @ flip[:2, :2].T + flip[:2, 2]
        first = len(self.found)
        fill = self.tint('fill', style)
        if fill and tag != 'line':
            region = settled([place(p) for p, _ in lines if len(p) > 2], style.get('fill-rule') == 'evenodd')
            if region:
                self.found.append((fill, region))
        pen = self.tint('stroke', style)
        # CAD programs write lines whose width stays the same, however large the drawing is shown.
        grown = math.sqrt(abs(np.linalg.det(m[:2, :2])))
        wide = length(style.get('stroke-width'), 1) * (
            self.pixel if style.get('vector-effect') == 'non-scaling-stroke' else grown
        )
        if pen and wide > 0:
            ends = 'flat' if style.get('stroke-linecap', 'butt') == 'butt' else 'round'
            pointed = style.get('stroke-linejoin', 'miter').startswith('miter')
            drawn = []
            for p, closed in lines:
                if len(p) > 1:
                    for piece in dashes(p, closed, style):
                        drawn += stroke(place(piece), wide, ends)
                        if pointed:
                            drawn += tips(place(piece), wide, length(style.get('stroke-miterlimit'), 4))
            if drawn:
                self.found.append((pen, work.union(drawn)))
        if re.match(r'\s*(markers\s+)?stroke', style.get('paint-order') or ''):
            self.found[first:] = self.found[first:][::-1]
        if tag in ('path', 'line', 'polyline', 'polygon') and any(
            self.linked(style.get(key)) is not None for key in MARKERS
        ):
            self.lost.append('arrowheads')


def sized(do, region, other):
    k = SPAN / max(*work.size(region), 1e-9)
    return work.scale(do(work.scale(region, k), work.scale(other, k)), 1 / k)


ELSEWHERE = re.compile(r'\b(print|dark)\b')


def ruled(sheet):
    """Yields (selectors, declarations) for each rule of a style sheet. Rules inside @media count if they
    apply to a picture on white paper."""
    first, *others = sheet.split('/*')
    elsewhere = False
    for block in ''.join([first, *(part.partition('*/')[2] for part in others)]).split('}'):
        names, brace, body = block.rpartition('{')
        around, within, names = names.rpartition('{')
        if within:
            rule = around.rpartition('@')[2]
            elsewhere = rule.startswith('media') and all(ELSEWHERE.search(part) for part in rule.split(','))
        if not brace:
            elsewhere = False
        elif not elsewhere:
            # An @import in front of the selectors ends with a semicolon, and its address may contain more.
            yield [name.strip() for name in names.rpartition(';')[2].split(',')], declared(body)


def declared(text):
    out = {}
    for row in text.split(';'):
        key, _, value = row.partition(':')
        if value:
            out[key.strip().lower()] = value.replace('!important', '').strip()
    return out


def amount(value):
    match = NUMBER.match((value or '1').strip())
    return float(match[0]) / (100 if '%' in (value or '') else 1) if match else 1.0


def length(value, usual=0.0, whole=None):
    """`whole`: the length that a percentage refers to."""
    match = NUMBER.match((value or '').strip())
    if not match or ('%' in value and whole is None):
        return usual
    if '%' in value:
        return float(match[0]) * whole / 100
    unit = value.strip()[match.end() :].strip()
    return float(match[0]) * {'pt': 4 / 3, 'pc': 16, 'mm': 96 / 25.4, 'cm': 96 / 2.54, 'in': 96}.get(unit, 1)


def color(value):
    if re.fullmatch(r'#[0-9a-f]{3,4}', value):
        value = '#' + ''.join(c * 2 for c in value[1:])
    if re.fullmatch(r'#[0-9a-f]{6}([0-9a-f]{2})?', value):
        return shade(value)
    if value.startswith(('rgb', 'hsl')):
        parts = re.findall(r'[-\d.]+%?', value)
        share = amount(parts[3]) if len(parts) > 3 else 1
        if value.startswith('rgb'):
            parts = [float(n.rstrip('%')) * (2.55 if n.endswith('%') else 1) for n in parts[:3]]
        else:
            h, s, light = ([float(n.rstrip('%')) for n in parts] + [0, 0, 0])[:3]
            parts = [
                v * 255 for v in colorsys.hls_to_rgb(h / 360 % 1, min(light, 100) / 100, min(s, 100) / 100)
            ]
        tint = '#' + ''.join(f'{min(255, max(0, round(v))):02x}' for v in parts)
        return shade(tint, share) if len(parts) == 3 else None
    if value in ('none', 'transparent'):
        return None
    return WORDS.get(value, '#444444')


def shade(c, share=1.0):
    """Returns the color with this opacity, as #rrggbb or #rrggbbaa, or None if it is too transparent to be
    seen."""
    share *= int(c[7:] or 'ff', 16) / 255
    return None if share < 0.05 else c[:7] if share > 0.98 else f'{c[:7]}{round(share * 255):02x}'


def middle(region):
    """Returns a point that is well inside the region."""
    a, b = segments(region)
    k = np.abs(b - a)[:, 1].argmax()
    y = (a[k, 1] + b[k, 1]) / 2
    cut = (a[:, 1] > y) != (b[:, 1] > y)
    a, b = a[cut], b[cut]
    x = np.sort(a[:, 0] + (y - a[:, 1]) / (b - a)[:, 1] * (b - a)[:, 0])
    i = 2 * np.diff(x)[::2].argmax()
    return np.array([(x[i] + x[i + 1]) / 2, y])


def moved(x, y):
    return np.array([[1, 0, x], [0, 1, y], [0, 0, 1]], float)


def page(root):
    """Returns the lowest and the highest corner of what a picture of the drawing shows, with y upwards, or
    None if it has no size. Also returns the size of a pixel in the drawing's units."""
    wide, high = length(root.get('width')), length(root.get('height'))
    box = [float(n) for n in NUMBER.findall(root.get('viewBox') or '')]
    if len(box) != 4 or box[2] <= 0 or box[3] <= 0:
        return (np.array([(0, -high), (wide, 0)]) if wide > 0 and high > 0 else None), 1
    x, y, w, h = box
    sides = [side / drawing_side for side, drawing_side in ((wide, w), (high, h)) if side > 0]
    aspect = root.get('preserveAspectRatio') or 'xMidYMid'
    k = 1 / (max if 'slice' in aspect else min)(sides, default=1)
    if len(sides) == 2 and 'none' not in aspect:
        # If the page has other proportions than the drawing, the picture also shows what is beside the
        # drawing.
        extra = np.array([wide * k - w, high * k - h])
        share = [{'Min': 0, 'Max': 1}.get(way, 0.5) for way in (aspect[1:4], aspect[5:8])]
        x, y = (x, y) - extra * share
        w, h = (w, h) + extra
    return np.array([(x, -y - h), (x + w, -y)]), k


def view(e, wide, high):
    box = [float(n) for n in NUMBER.findall(e.get('viewBox') or '')]
    if len(box) != 4 or not box[2] or not box[3]:
        return np.eye(3)
    k = min(wide / box[2] if wide else 1e9, high / box[3] if high else 1e9)
    k = 1 if k == 1e9 else k
    x = (wide - box[2] * k) / 2 if wide else 0
    y = (high - box[3] * k) / 2 if high else 0
    return moved(x, y) @ np.diag([k, k, 1]) @ moved(-box[0], -box[1])


def turned(style):
    m = transform(style.get('transform'))
    about = (style.get('transform-origin') or '0').replace('px', '').split()
    if len(about) > 1 and all(NUMBER.fullmatch(v) for v in about[:2]):
        x, y = (float(v) for v in about[:2])
        return moved(x, y) @ m @ moved(-x, -y)
    return m


def transform(text):
    m = np.eye(3)
    for name, inner in re.findall(r'(?<!\w)(\w{1,10})\s*\(([^()]*)\)', text or ''):
        v = [float(n) for n in NUMBER.findall(inner)]
        if name == 'matrix' and len(v) == 6:
            m = m @ np.array([[v[0], v[2], v[4]], [v[1], v[3], v[5]], [0, 0, 1]])
        elif name == 'translate' and v:
            m = m @ moved(v[0], v[1] if len(v) > 1 else 0)
        elif name == 'scale' and v:
            m = m @ np.diag([v[0], v[1] if len(v) > 1 else v[0], 1])
        elif name == 'rotate' and v:
            a = math.radians(v[0])
            turn = np.array([[math.cos(a), -math.sin(a), 0], [math.sin(a), math.cos(a), 0], [0, 0, 1]])
            m = m @ (moved(*v[1:3]) @ turn @ moved(-v[1], -v[2]) if len(v) > 2 else turn)
        elif name == 'skewX' and v:
            m = m @ np.array([[1, math.tan(math.radians(v[0])), 0], [0, 1, 0], [0, 0, 1]])
        elif name == 'skewY' and v:
            m = m @ np.array([[1, 0, 0], [math.tan(math.radians(v[0])), 1, 0], [0, 0, 1]])
    return m


def dashes(line, closed, style):
    """Returns the pieces of a line that are drawn."""
    whole = [np.concatenate([line, line[:2]]) if closed else line]
    pattern = [length(v) for v in re.split(r'[\s,]+', (style.get('stroke-dasharray') or '').strip()) if v]
    if not pattern or min(pattern) < 0 or not sum(pattern):
        return whole
    ring = np.concatenate([line, line[:1]]) if closed else line
    along = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(ring, axis=0), axis=1))])
    pattern *= 1 + len(pattern) % 2
    if along[-1] / sum(pattern) * len(pattern) > MOST_DASHES:
        return whole
    at = -(length(style.get('stroke-dashoffset')) % sum(pattern))
    # With round ends, a dash of length 0 is a dot.
    least = 0 if style.get('stroke-linecap', 'butt') == 'butt' else along[-1] / 1e5
    out = []
    while at < along[-1]:
        for on, gap in zip(pattern[::2], pattern[1::2]):
            low, high = max(at, 0), min(at + max(on, least), along[-1])
            if low < high:
                inner = along[(along > low) & (along < high)]
                stops = np.concatenate([[low], inner, [high]])
                out.append(np.stack([np.interp(stops, along, ring[:, k]) for k in (0, 1)], 1))
            at += on + gap
    return out


def tips(line, wide, limit):
    """Returns the tips that pointed corners have in addition to round ones."""
    step = np.diff(line, axis=0)
    long = np.hypot(*step.T)
    line, step = line[np.append(long > 0, True)], step[long > 0] / long[long > 0][:, None]
    a, b = step[:-1], step[1:]
    turn, along = a[:, 0] * b[:, 1] - a[:, 1] * b[:, 0], (a * b).sum(1)
    # The small steps of a curve aren't corners. The tips of very sharp corners are cut off.
    corner = (along < 0.97) & (2 / np.maximum(1 + along, 1e-9) <= limit**2)
    out = []
    for at, direction, next, side, c in zip(
        line[1:-1][corner], a[corner], b[corner], turn[corner], along[corner]
    ):
        off = np.array([(direction[1], -direction[0]), (next[1], -next[0])]) * (
            wide / 2 if side > 0 else -wide / 2
        )
        tip = np.array([at, at + off[0], at + off.sum(0) / (1 + c), at + off[1]])
        out.append(tip if work.area([tip]) > 0 else tip[::-1])
    return out


def settled(lines, evenodd):
    """Converts loops in any direction to a clean region. `evenodd`: the drawing's rule for holes."""
    if not lines:
        return []
    span = max(np.ptp(np.concatenate(lines), axis=0).max(), 1e-9)
    k = SPAN / span
    lines = [line * k for line in lines]
    p, t = triangulate(lines)
    if len(t) > MOST_TRIANGLES:
        raise Refused(LONG)
    if not len(t):
        return []
    turns = winding(p[t].mean(1), lines)
    keep = turns % 2 == 1 if evenodd else turns != 0
    return [line / k for line in borders(p, t, unsplintered(keep, *splinters(p, t, neighbours(t, len(p)))))]


def outline(e, tag, page):
    """Returns [(points, closed)] in the shape's own coordinates."""
    w, h = np.ptp(page, axis=0) if page is not None else (0, 0)
    whole = {
        'r': math.hypot(w, h) / math.sqrt(2),
        **dict.fromkeys(('y', 'y1', 'y2', 'cy', 'ry', 'height'), h),
    }
    n = lambda name: length(e.get(name), 0, whole.get(name, w))
    if tag == 'path':
        return traced(e.get('d') or '')
    if tag == 'line':
        return [(np.array([(n('x1'), n('y1')), (n('x2'), n('y2'))]), False)]
    if tag in ('polygon', 'polyline'):
        v = [float(x) for x in NUMBER.findall(e.get('points') or '')]
        return [(np.array(v[: len(v) // 2 * 2]).reshape(-1, 2), tag == 'polygon')]
    a = np.linspace(0, 2 * np.pi, 96, endpoint=False)
    if tag in ('circle', 'ellipse'):
        rx, ry = (n('r'), n('r')) if tag == 'circle' else (n('rx'), n('ry'))
        if not rx or not ry:
            return []
        return [(np.stack([n('cx') + rx * np.cos(a), n('cy') + ry * np.sin(a)], 1), True)]
    # Percentages refer to the page, not to the rectangle. So read all values before `w` and `h` become its
    # size.
    x, y, rx, ry, w, h = (n(name) for name in ('x', 'y', 'rx', 'ry', 'width', 'height'))
    rx, ry = rx or ry, ry or rx
    rx, ry = min(rx, w / 2), min(ry, h / 2)
    if not w or not h:
        return []
    if not rx:
        return [(np.array([(0, 0), (w, 0), (w, h), (0, h)]) + (x, y), True)]
    q = np.linspace(0, np.pi / 2, 12)
    corners = [(w - rx, h - ry), (rx, h - ry), (rx, ry), (w - rx, ry)]
    line = [
        np.stack([cx + rx * np.cos(q + i * np.pi / 2), cy + ry * np.sin(q + i * np.pi / 2)], 1)
        for i, (cx, cy) in enumerate(corners)
    ]
    return [(np.concatenate(line) + (x, y), True)]


TAKES = {'m': 2, 'l': 2, 'h': 1, 'v': 1, 'c': 6, 's': 4, 'q': 4, 't': 2, 'a': 7, 'z': 0}


def traced(d):
    """Converts a path to lines. Its curves become short pieces."""
    out, line = [], []
    at, start, last, kind = np.zeros(2), np.zeros(2), np.zeros(2), ''
    i, command = 0, ''

    def numbers(count, i, flags=False):
        values = []
        for k in range(count):
            while i < len(d) and d[i] in ' ,\t\r\n':
                i += 1
            # The two flags of an arc may be written without a separator.
            if flags and k in (3, 4):
                values.append(float(d[i]))
                i += 1
                continue
            match = NUMBER.match(d, i)
            if not match:
                return None, i
            values.append(float(match[0]))
            i = match.end()
        return values, i

    def finish(closed):
        if len(line) > 1:
            out.append((np.array(line), closed))

    while True:
        while i < len(d) and d[i] in ' ,\t\r\n':
            i += 1
        if i >= len(d):
            break
        if d[i].isalpha():
            command = d[i]
            i += 1
        elif not command or command in 'zZ':
            break
        low, is_relative = command.lower(), command.islower()
        if low not in TAKES:
            break
        if low == 'z':
            finish(True)
            line, at, kind = [start], start, low
            continue
        v, i = numbers(TAKES[low], i, low == 'a')
        if v is None:
            # A damaged path is drawn up to its error.
            break
        base = at if is_relative else np.zeros(2)
        if low == 'm':
            finish(False)
            at = start = base + v
            line = [at]
            command = 'l' if is_relative else 'L'
        elif low in 'lhv':
            if low == 'l':
                at = base + v
            elif low == 'h':
                at = np.array([base[0] + v[0], at[1]])
            else:
                at = np.array([at[0], base[1] + v[0]])
            line.append(at)
        elif low in 'cs':
            p = [base + v[k : k + 2] for k in range(0, len(v), 2)]
            if low == 's':
                p.insert(0, 2 * at - last if kind in 'cs' and kind else at)
            a, b, c = p
            steps = steps_of(at, a, b, c)
            line += list(
                (1 - steps) ** 3 * at
                + 3 * (1 - steps) ** 2 * steps * a
                + 3 * (1 - steps) * steps**2 * b
                + steps**3 * c
            )
            last, at = b, c
        elif low in 'qt':
            if low == 'q':
                a, b = base + v[:2], base + v[2:]
            else:
                a, b = (2 * at - last if kind in 'qt' and kind else at), base + v
            steps = steps_of(at, a, b)
            line += list((1 - steps) ** 2 * at + 2 * (1 - steps) * steps * a + steps**2 * b)
            last, at = a, b
        else:
            end = base + v[5:]
            line += arc(at, end, abs(v[0]), abs(v[1]), math.radians(v[2]), v[3] > 0.5, v[4] > 0.5)
            at = end
        kind = low
    finish(False)
    return out


def steps_of(*points):
    """Returns where a curve is split into lines, from 0 to 1. The more it turns, the more points there are."""
    way = [complex(*step) for step in np.diff(points, axis=0) if step.any()]
    turn = sum(abs(cmath.phase(b / a)) for a, b in zip(way, way[1:]))
    return np.linspace(0, 1, int(np.clip(turn / 0.08, 8, 60)) + 1)[1:, None]


def arc(a, b, rx, ry, tilt, large, sweep):
    if not rx or not ry or np.allclose(a, b):
        return [b]
    turn = np.array([[math.cos(tilt), math.sin(tilt)], [-math.sin(tilt), math.cos(tilt)]])
    x, y = turn @ (a - b) / 2
    grow = (x / rx) ** 2 + (y / ry) ** 2
    if grow > 1:
        rx, ry = rx * math.sqrt(grow), ry * math.sqrt(grow)
    under = (rx * y) ** 2 + (ry * x) ** 2
    f = math.sqrt(max(0, (rx * ry) ** 2 / under - 1)) * (-1 if large == sweep else 1)
    cx, cy = f * rx * y / ry, -f * ry * x / rx
    middle = turn.T @ (cx, cy) + (a + b) / 2
    start = math.atan2((y - cy) / ry, (x - cx) / rx)
    end = math.atan2((-y - cy) / ry, (-x - cx) / rx)
    sweep_angle = (end - start) % (2 * math.pi)
    sweep_angle = sweep_angle if sweep else sweep_angle - 2 * math.pi
    t = start + sweep_angle * np.linspace(0, 1, max(4, int(abs(sweep_angle) * 16)))[1:]
    return list(np.stack([rx * np.cos(t), ry * np.sin(t)], 1) @ turn + middle)[:-1] + [b]
