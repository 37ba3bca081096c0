"""Makes drawing sheets. They show each part from the front, from above, from the side and at an angle,
with its measurements, and list what to print and what to buy."""

from collections import Counter

import numpy as np
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from scene import parts, surface

from .pdf import Pdf, text_width

SHEETS = {'A4': (297, 210), 'Letter': (279.4, 215.9)}
SCALES = (10, 5, 2, 1, 1 / 2, 1 / 5, 1 / 10, 1 / 20, 1 / 50, 1 / 100)
EDGE, SHARP = 10, 25
# For the lists, in mm: how far below the top they begin, and the height of a line.
TOP, ROW = EDGE + 12, 5.5
MOST_FACES, MOST_PAGES = 40_000, 40
# For each view: the directions that are right and up on the paper, and the direction of the viewer
VIEWS = {
    'Front': np.array([(1, 0, 0), (0, 0, 1), (0, -1, 0)], float),
    'Top': np.array([(1, 0, 0), (0, 1, 0), (0, 0, 1)], float),
    'Right side': np.array([(0, 1, 0), (0, 0, 1), (1, 0, 0)], float),
}
_a, _b = np.radians(35), np.radians(28)
VIEWS['View'] = np.array(
    [
        (np.cos(_a), np.sin(_a), 0),
        (-np.sin(_a) * np.sin(_b), np.cos(_a) * np.sin(_b), np.cos(_b)),
        (np.sin(_a) * np.cos(_b), -np.cos(_a) * np.cos(_b), np.sin(_b)),
    ]
)


def write(path, chosen, title, sheet):
    pdf = Pdf(*SHEETS[sheet])
    made = [p for p in chosen if not parts.bought(p)]
    rows, seen = [], {}
    for part in made:
        row = described(part)
        key = tuple(row[k] for k in ('name', 'kind', 'size')), len(part.data.polygons)
        if key in seen:
            seen[key]['qty'] += 1
        else:
            seen[key] = row
            rows.append((row, part))
    buy = [
        {'name': n, 'qty': q}
        for n, q in Counter(parts.facts(p)['buy'] for p in chosen if p not in made).items()
    ]
    pages = [(title, chosen)] if len(chosen) > 1 else []
    pages += [(row['name'], [part]) for row, part in rows][:MOST_PAGES]
    lists = listed([r for r, _ in rows], buy, pdf.size[1]) if len(rows) > 1 or buy else []
    total = len(pages) + len(lists)
    for i, (name, group) in enumerate(pages, 1):
        views(pdf, group, title, name, i, total)
    for i, sheet in enumerate(lists, len(pages) + 1):
        tables(pdf, sheet, title, i, total)
    pdf.save(path)
    return {'pages': total, 'list': [r for r, _ in rows], 'buy': buy}


def size_text(size):
    return ' × '.join(f'{v:.1f}'.removesuffix('.0') for v in size) + ' mm'


def described(part):
    f = parts.facts(part)
    low, high = parts.bounds([part])
    kinds = {
        'exact': 'Exact part',
        'design': 'Library design',
        'figure': 'Figure',
        'support': 'Support',
        'text': 'Text',
    }
    return {'name': f['name'], 'kind': kinds.get(f['kind'], 'Part'), 'size': size_text(high - low), 'qty': 1}


def frame(pdf, title, name, scale, page, total):
    w, h = pdf.size
    pdf.page()
    box = [(EDGE, EDGE), (w - EDGE, EDGE), (w - EDGE, h - EDGE), (EDGE, h - EDGE)]
    pdf.lines([(box[i], box[(i + 1) % 4]) for i in range(4)], 0.5)
    x, top = w - EDGE - 90, EDGE + 18
    pdf.lines(
        [((x, EDGE), (x, top)), ((x, top), (w - EDGE, top)), ((x, EDGE + 7), (w - EDGE, EDGE + 7))], 0.35
    )
    # Long titles first get smaller, then they are cut off.
    tall = float(np.clip(4.2 * 84 / max(text_width(title, 4.2, True), 1), 2.6, 4.2))
    pdf.text(x + 3, EDGE + 10.5, fitting(title, 84, tall, True), tall, bold=True)
    pdf.text(x + 3, EDGE + 2.4, fitting(name if name != title else 'All sizes in mm', 42, 2.6), 2.6)
    pdf.text(w - EDGE - 3, EDGE + 2.4, f'{scale}   Sheet {page} of {total}', 2.6, 'right')


def fitting(words, wide, size, bold=False):
    if text_width(words, size, bold) <= wide:
        return words
    while words and text_width(words + '…', size, bold) > wide:
        words = words[:-1]
    return words + '…'


def views(pdf, group, title, name, page, total):
    shape = surface.merged([parts.shape(p, True) for p in group])
    if len(shape.sizes) > MOST_FACES:
        from edit.faces import simpler

        shape = simpler(shape, MOST_FACES / len(shape.sizes))
    low, high = shape.points.min(0), shape.points.max(0)
    shape.points = shape.points - (low + high) / 2
    x, y, z = high - low
    w, h = pdf.size
    room_w, room_h = w - 2 * EDGE - 58, h - 2 * EDGE - 52
    scale = next((s for s in SCALES if (x + y) * s <= room_w and (z + y) * s <= room_h), SCALES[-1])
    label = f'Scale {scale:g}:1' if scale >= 1 else f'Scale 1:{round(1 / scale)}'
    frame(pdf, title, name, label, page, total)
    # Share the remaining space between rows and columns.
    free_w, free_h = (w - 2 * EDGE - (x + y) * scale) / 3, (h - 2 * EDGE - 14 - (z + y) * scale) / 3
    left = EDGE + free_w + x * scale / 2
    right = w - EDGE - free_w - y * scale / 2
    bottom = EDGE + 14 + free_h + z * scale / 2
    top = h - EDGE - free_h - y * scale / 2
    lines = Lines(shape)
    for view, at, wide, high_ in (
        ('Front', (left, bottom), x, z),
        ('Top', (left, top), x, y),
        ('Right side', (right, bottom), y, z),
    ):
        seen, hidden = lines.drawn(VIEWS[view])
        pdf.lines(hidden * scale + at, 0.13, 0.55, (1.2, 0.9))
        pdf.lines(seen * scale + at, 0.3)
        pdf.text(at[0], at[1] + high_ * scale / 2 + 3.2, view, 2.6, 'center', gray=0.4)
    measure(pdf, left, bottom - z * scale / 2 - 7, x, scale)
    measure(pdf, left - x * scale / 2 - 7, bottom, z, scale, True)
    measure(pdf, right, bottom - z * scale / 2 - 7, y, scale)
    # The view at an angle is enlarged to fill its corner.
    seen, _ = lines.drawn(VIEWS['View'], False)
    if len(seen):
        span = np.ptp(seen.reshape(-1, 2), axis=0)
        k = min((free_w * 2 + y * scale - 16) / span[0], (free_h * 1.6 + y * scale - 8) / span[1], 4 * scale)
        middle = (seen.reshape(-1, 2).min(0) + seen.reshape(-1, 2).max(0)) / 2
        pdf.lines((seen - middle) * k + (right, top), 0.22)
    numbers(pdf, group)


def measure(pdf, x, y, length, scale, upright=False):
    """Draws a measurement with its arrows."""
    half = length * scale / 2
    words = f'{length:.2f}'.rstrip('0').rstrip('.')
    a, b = np.array([(-half, 0), (half, 0)])
    tip = min(1.6, half / 2)
    segments = [(a, b), (a + (0, -1.5), a + (0, 5)), (b + (0, -1.5), b + (0, 5))]
    segments += [(a, a + (tip, s * tip / 3)) for s in (-1, 1)] + [
        (b, b + (-tip, s * tip / 3)) for s in (-1, 1)
    ]
    segments = np.array(segments)
    if upright:
        segments = segments[..., ::-1]
    pdf.lines(segments + (x, y), 0.15, 0.25)
    if upright:
        pdf.text(x - 1.3, y, words, 3, 'center', turn=True)
    else:
        pdf.text(x, y - 4 if length * scale < 14 else y + 1.2, words, 3, 'center')


def numbers(pdf, group):
    """Lists an exact part's own settings in the corner."""
    exact = parts.facts(group[0]).get('exact') if len(group) == 1 else None
    if not exact or exact['kind'].startswith('hw_'):
        return
    # If the part was resized by hand, its settings are no longer right.
    if not np.allclose(np.linalg.norm(parts.matrix(group[0])[:3, :3], axis=0), 1, atol=0.005):
        return
    from .kinds import KINDS

    y = EDGE + 3
    for row in reversed(KINDS[exact['kind']].row['values']):
        value = exact['values'].get(row['key'])
        if row['type'] == 'check':
            value = 'yes' if value else 'no'
        elif row['type'] == 'number':
            value = f'{value:g} {row.get("unit", "")}'.strip()
        pdf.text(EDGE + 3, y, f'{row["label"]}: {value}', 2.2, gray=0.25)
        y += 3.6


class Lines:
    """The edges of a shape, which can be split into visible and hidden lines for any view."""

    def __init__(self, shape):
        shape = shape.welded()
        t, p = shape.triangles()[0], shape.points
        self.tree = BVHTree.FromPolygons(p.tolist(), t.tolist(), all_triangles=True)
        self.size = float(np.ptp(p, axis=0).max())
        normal = np.cross(p[t[:, 1]] - p[t[:, 0]], p[t[:, 2]] - p[t[:, 0]])
        normal /= np.maximum(np.linalg.norm(normal, axis=1, keepdims=True), 1e-12)
        edge = np.sort(np.stack([t, t[:, [1, 2, 0]]], 2).reshape(-1, 2), 1)
        face = np.repeat(np.arange(len(t)), 3)
        order = np.lexsort((edge[:, 1], edge[:, 0]))
        edge, face = edge[order], face[order]
        pair = np.flatnonzero((edge[1:] == edge[:-1]).all(1))
        self.ends = p[edge[pair]]
        self.one, self.two = normal[face[pair]], normal[face[pair + 1]]
        self.sharp = (self.one * self.two).sum(1) < np.cos(np.radians(SHARP))

    def drawn(self, view, with_hidden=True):
        """Returns the visible and the hidden lines on the paper, each as (N, 2, 2). Complex shapes have no hidden
        lines, because these would be unreadable."""
        way = view[2]
        outline = ((self.one @ way) > 1e-6) != ((self.two @ way) > 1e-6)
        ends = self.ends[self.sharp | outline]
        flat = ends @ view.T
        long = np.linalg.norm(flat[:, 1, :2] - flat[:, 0, :2], axis=1)
        ends = ends[long > 1e-4 * self.size]
        if not len(ends):
            return np.zeros((0, 2, 2)), np.zeros((0, 2, 2))
        length = np.linalg.norm(ends[:, 1] - ends[:, 0], axis=1)
        step = max(self.size / 160, length.sum() / 15_000)
        seen, hidden = [], []
        eye = Vector(way)
        off = eye * self.size * 1e-3
        for (a, b), n in zip(ends, np.ceil(length / step).astype(int)):
            cuts = np.linspace(0, 1, n + 1)
            state, start = None, 0
            for i in range(n + 1):
                free = None
                if i < n:
                    m = Vector(a + (b - a) * (cuts[i] + cuts[i + 1]) / 2)
                    free = self.tree.ray_cast(m + off, eye)[0] is None
                if free != state:
                    if state is not None:
                        (seen if state else hidden).append((a + (b - a) * cuts[start], a + (b - a) * cuts[i]))
                    state, start = free, i
        paper = lambda rows: np.array(rows).reshape(-1, 2, 3) @ view[:2].T if rows else np.zeros((0, 2, 2))
        return paper(seen), paper(hidden if with_hidden and len(ends) < 1500 else [])


def listed(rows, buy, tall):
    """Spreads the lists of what to print and what to buy over as many sheets as necessary. Each sheet is a list of
    (title, columns, rows)."""
    sheets, y = [[]], tall - TOP
    for head, columns, left in (
        (
            'To print',
            (('Part', 'name', 3), ('Kind', 'kind', 110), ('Size', 'size', 155), ('Number', 'qty', 225)),
            rows,
        ),
        ('To buy', (('Part', 'name', 3), ('Number', 'qty', 225)), buy),
    ):
        while left:
            fit = int((y - 9 - EDGE - 24) / ROW)
            if fit < 1:
                sheets.append([])
                y = tall - TOP
                continue
            sheets[-1].append((head, columns, left[:fit]))
            y -= 9 + ROW * len(left[:fit]) + 12
            left = left[fit:]
    return sheets


def tables(pdf, sheet, title, page, total):
    frame(pdf, title, 'Parts', '', page, total)
    w, h = pdf.size
    y = h - TOP
    for head, columns, found in sheet:
        pdf.text(EDGE + 3, y, head, 4, bold=True)
        y -= 7
        for label, _, x in columns:
            pdf.text(EDGE + x, y, label, 2.6, gray=0.4)
        y -= 2
        pdf.lines([((EDGE + 3, y), (w - EDGE - 3, y))], 0.2, 0.5)
        for row in found:
            y -= ROW
            for _, key, x in columns:
                pdf.text(EDGE + x, y, fitting(str(row[key]), 100 if key == 'name' else 66, 3), 3)
        y -= 12
