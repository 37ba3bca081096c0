"""Draws boxes to fold: cut lines and creases as SVG and DXF, and a picture of the finished box."""

import os

import numpy as np
from kit.cake import cake
from kit.outline import polygon, rect
from kit.place import moved, turned
from kit.work import diff, move, offset, size, union
from scene import parts

from .shared import pictures, sheet, stage
from .shared.answer import form_values, file_entry, mm, only_files

CUT, CREASE, BLEED = '#ff0000', '#0000ff', '#00a651'


def run(params, out, say):
    p = form_values(params)
    say('Drawing the box')
    sheets = STYLES[p.style](p)
    files = []
    for name, net in sheets:
        rows = net.rows(p.bleed)
        for kind, label in (('svg', 'SVG'), ('dxf', 'DXF')):
            path = os.path.join(out, f'{name.lower()}.{kind}')
            getattr(sheet, kind)(path, rows, *(['Dieline: ' + name] if kind == 'svg' else []))
            files.append(file_entry(path, f'{name}, {label}'))
    say('Folding it for the picture')
    art = stage.artwork(params['image'], p.knockout) if params.get('image') else None
    MOCKUPS[p.style](p, art)
    picture = os.path.join(out, 'mockup.png')
    stage.photo(parts.every(), picture, p.background, (28, 20), 1400, 1400, 64)
    files.append(file_entry(picture, '3D mockup'))
    flat = ' and '.join(mm(*size(net.outline())) for _, net in sheets)
    flat = f'the flat sheet is {flat}' if len(sheets) == 1 else f'the flat sheets are {flat}'
    text = f'Inside {mm(p.length, p.width, p.height)}; {flat}. Red lines are cut, blue ones creased'
    text += (
        ', green ones show how far your print should reach. Test-fold one first.'
        if p.bleed
        else '. Test-fold one first.'
    )
    return only_files(
        {'tuck_end': 'Tuck box', 'mailer': 'Mailer box', 'sleeve': 'Sleeve and tray'}[p.style],
        text,
        files,
        picture,
    )


class Net:
    """The flat sheet of a box: panels side by side, and the creases between them."""

    def __init__(self):
        self.panels, self.creases, self.cuts = [], [], []

    def panel(self, *points):
        self.panels.append(polygon(points))

    def box(self, x0, y0, x1, y1):
        self.panel((x0, y0), (x1, y0), (x1, y1), (x0, y1))

    def crease(self, *points):
        self.creases.append(np.array(points, float))

    def cut(self, *points):
        """Adds a cut inside the outline."""
        self.cuts.append(np.array(points, float))

    def outline(self):
        return union(*self.panels)

    def rows(self, bleed):
        line = self.outline()
        out = [('Cut', CUT, 'line', line), ('Crease', CREASE, 'path', self.creases)]
        if self.cuts:
            out.append(('Inner cuts', CUT, 'path', self.cuts))
        if bleed:
            out.append(('Bleed', BLEED, 'line', offset(line, bleed, sharp=True)))
        return out


def tuck_end(p):
    """A reverse tuck end box. Its panels are back, side, front, side. The top closes to the front, and the
    bottom to the back."""
    t = p.thickness
    # Each line of the drawing is in the middle of the cardboard's thickness, so the box is larger than its
    # content. Above and below the content, there also have to be a lid and the flaps under it.
    long, wide, high = p.length + t, p.width + t, p.height + 3 * t
    glue = min(15, wide * 0.8)
    tuck = min(max(wide * 0.28, 9), 16)
    dust = min(wide * 0.75, long / 2 - 1)
    # The last panel is slightly narrower, so that the glued side doesn't bulge.
    x = [0, long, long + wide, 2 * long + wide, 2 * long + 2 * wide - t]
    net = Net()
    for a, b in zip(x, x[1:]):
        net.box(a, 0, b, high)
    net.panel((0.0, 1), (0.0, high - 1), (-glue, high - min(glue, high / 3)), (-glue, min(glue, high / 3)))
    net.crease((0, 0), (0, high))
    for v in x[1:-1]:
        net.crease((v, 0), (v, high))

    def closure(a, b, y, sign):
        """Adds a lid with its tuck flap. It has slanted corners and is slightly narrower than the box."""
        g = 0.6 + t / 2
        # The tuck flap goes down behind the wall.
        edge = y + sign * (wide - t)
        net.panel((a + g, y), (b - g, y), (b - g, edge), (a + g, edge))
        s = min(tuck * 0.6, (b - a) / 4)
        far = edge + sign * tuck
        net.panel(
            (a + g, edge),
            (b - g, edge),
            (b - g, far - sign * s),
            (b - g - s, far),
            (a + g + s, far),
            (a + g, far - sign * s),
        )
        net.crease((a + g, y), (b - g, y))
        net.crease((a + g, edge), (b - g, edge))

    def dust_flap(a, b, y, sign):
        # Leaves room for the lid's tuck flap, which goes down beside this one.
        s, g = min(4, (b - a) / 6), 0.3 + 1.5 * t
        net.panel(
            (a + g, y),
            (b - g, y),
            (b - s, y + sign * dust),
            (a + s * 2, y + sign * dust),
            (a + g, y + sign * s * 2),
        )
        net.crease((a + g, y), (b - g, y))

    closure(x[0], x[1], high, 1)
    closure(x[2], x[3], 0, -1)
    for a, b in ((x[1], x[2]), (x[3], x[4])):
        dust_flap(a, b, high, 1)
        dust_flap(a, b, 0, -1)
    return [('Tuck box', net)]


def mailer(p):
    """A roll end box with a front tuck: the side walls have two layers, and the hinged lid has ears."""
    t = p.thickness
    roll = 2 * t + 0.5
    # Each line of the drawing is in the middle of the cardboard's thickness, so the box is larger than its
    # content. Beside the content, there also have to be both layers of a side wall with a flap between them,
    # and the lid's ear. In front of it, there is the lid's flap.
    beside = roll + t + 0.5
    long, wide, high = p.length + 2 * beside + t, p.width + 2 * t + 0.5, p.height + t
    net = Net()
    ear = min(high * 0.9, wide * 0.3)
    # The bottom of the box. Its walls follow below.
    net.box(0, 0, long, wide)
    # The flaps of the front and the back wall go between the two layers of the side walls, so these walls are
    # narrower.
    inset = roll / 2
    net.box(inset, -high, long - inset, 0)
    net.box(inset, wide, long - inset, wide + high)
    for y in (0, wide):
        net.crease((inset, y), (long - inset, y))
    for side, x in ((-1, 0.0), (1, long)):
        a, b, c = x + side * high, x + side * (high + roll), x + side * (2 * high + roll - t)
        net.box(min(x, a), 0, max(x, a), wide)
        net.box(min(a, b), t, max(a, b), wide - t)
        net.box(min(b, c), t, max(b, c), wide - t)
        for v in (x, a, b):
            net.crease((v, t if v != x else 0), (v, wide - t if v != x else wide))
        # Tabs at the end of the inner layer lock into slots in the base.
        tab = min(14.0, wide / 5)
        for y in (wide * 0.28, wide * 0.72):
            net.panel(
                (c - side * 0.1, y - tab / 2),
                (c - side * 0.1, y + tab / 2),
                (c + side * t * 1.5, y + tab / 2 - 1),
                (c + side * t * 1.5, y - tab / 2 + 1),
            )
            slot = x - side * (roll - t / 2 - 0.1)
            net.cut(
                (slot, y - tab / 2 - 0.4),
                (slot, y + tab / 2 + 0.4),
                (slot - side * (t + 0.2), y + tab / 2 + 0.4),
                (slot - side * (t + 0.2), y - tab / 2 - 0.4),
                (slot, y - tab / 2 - 0.4),
            )
        flap, play = min(high * 0.95, wide / 2 - 2), t / 2 + 0.5
        fold = x - side * inset
        for y0, y1 in ((-high + play, -play), (wide + play, wide + high - play)):
            s = min(4, high / 5)
            net.panel(
                (fold, y0),
                (fold, y1),
                (fold + side * flap, y1 - (s if y1 > wide else 0)),
                (fold + side * flap, y0 + (s if y1 < wide else 0)),
            )
            net.crease((fold, y0), (fold, y1))
    # The lid lies between the side walls. It has a front flap that tucks in, and an ear on each side.
    y, left, right = wide + high, beside, long - beside
    top = y + wide - t - 0.3
    net.box(left, y, right, top)
    net.crease((left, y), (right, y))
    s = min(high * 0.5, long / 5)
    net.panel(
        (left + 1, top),
        (right - 1, top),
        (right - 1, top + high * 0.5),
        (right - 1 - s, top + high - t),
        (left + 1 + s, top + high - t),
        (left + 1, top + high * 0.5),
    )
    net.crease((left + 1, top), (right - 1, top))
    for side, x in ((-1, left), (1, right)):
        net.panel(
            (x, y + wide * 0.25),
            (x, top - t),
            (x + side * ear, top - t - ear * 0.4),
            (x + side * ear, y + wide * 0.25 + ear * 0.6),
        )
        net.crease((x, y + wide * 0.25), (x, top - t))
    return [('Mailer box', net)]


def sleeve(p):
    """A tray with glued corners, and a sleeve that slides over it lengthwise."""
    t = p.thickness
    # The tabs of the end walls are glued to the insides of the long walls.
    long, wide, high = p.length + t, p.width + 3 * t, p.height + t
    tray = Net()
    tray.box(0, 0, long, wide)
    for y0, y1 in ((-high, 0), (wide, wide + high)):
        tray.box(0, y0, long, y1)
        y = 0 if y0 < 0 else wide
        tray.crease((0, y), (long, y))
    tab = min(high * 0.9, wide / 2 - 1, 18)
    for side, x in ((-1, 0.0), (1, long)):
        tray.box(min(x, x + side * high), t, max(x, x + side * high), wide - t)
        tray.crease((x, t), (x, wide - t))
        for y, sign in ((t, -1), (wide - t, 1)):
            s = min(tab * 0.4, high * 0.3)
            a, b = x + side * 0.5, x + side * (high - 0.5)
            tray.panel((a, y), (b, y), (b - side * s, y + sign * tab), (a + side * s * 0.3, y + sign * tab))
            tray.crease((a, y), (b, y))
    around = Net()
    play = 0.8
    # The sleeve's own flap is glued to its inside.
    w, h = wide + 3 * t + play, high + 2 * t + play
    glue = min(14, h * 0.9)
    ys = [0, w, w + h, 2 * w + h, 2 * w + 2 * h - t]
    for a, b in zip(ys, ys[1:]):
        around.box(0, a, long + 2 * t, b)
    end = long + 2 * t
    around.panel((1, 0), (end - 1, 0), (end - glue * 0.5, -glue), (glue * 0.5, -glue))
    for v in ys[:-1]:
        around.crease((0, v), (end, v))
    return [('Sleeve', around), ('Tray', tray)]


STYLES = {'tuck_end': tuck_end, 'mailer': mailer, 'sleeve': sleeve}


def board(p, region, high, at=(0, 0, 0), tilt=None):
    """Adds a piece of cardboard to the scene."""
    t = max(p.thickness, 0.012 * max(p.length, p.width, p.height))
    body = cake([(region, 0, high if high else t, 'Box', {'top': min(0.2 * t, 0.3)})], {'Box': p.box_color})
    if tilt:
        body = turned(body, tilt[0], tilt[1])
    return [pictures.shown(b) for b in moved(body, *at)]


def art_on(art, at, right, up, wide, high):
    if art is None:
        return
    image, shape = art
    w = min(wide, high * shape)
    stage.printed(image, stage.flat(at, right, up), w, w / shape, steps=(1, 1), gloss=0.6)


def stood_tuck(p, art):
    """Shows the box standing, with its lid slightly open."""
    x, y, z = p.length, p.width, p.height
    t = max(p.thickness, 0.012 * max(x, y, z))
    walls = union(rect(x, y))
    inner = offset(walls, -t)
    board(p, diff(walls, inner), z)
    board(p, inner, t)
    angle = 38
    a = np.radians(angle)
    board(p, move(rect(x - t, y), 0, -y / 2), t, (0, y / 2, z), ('x', -angle))
    edge = np.array([0, y / 2 - y * np.cos(a), z + y * np.sin(a)])
    board(p, move(rect(x - t, y * 0.25), 0, -y * 0.125), t, tuple(edge), ('x', 52 - angle * 0.2))
    # The flaps are as long as in the flat sheet. Longer ones would run into each other.
    flap = min(y * 0.75, x / 2 - 1)
    for side in (-1, 1):
        body = cake([(rect(flap, y * 0.86), 0, t, 'Box')], {'Box': p.box_color})
        body = moved(turned(moved(body, -side * flap / 2), 'y', side * 28), side * x / 2, 0, z - t)
        for b in body:
            pictures.shown(b)
    art_on(art, (0, -y / 2 - 0.15, z / 2), (1, 0, 0), (0, 0, 1), x * 0.82, z * 0.82)


def stood_mailer(p, art):
    """Shows the box open, so that the lid's inside and the space in the box are visible."""
    x, y, z = p.length, p.width, p.height
    t = max(p.thickness, 0.012 * max(x, y, z))
    outer = rect(x + 4 * t, y + 2 * t)
    board(p, rect(x, y), t)
    board(p, diff(outer, rect(x, y)), z + t)
    lean = 68
    board(p, move(rect(x + 3 * t, y + t), 0, -(y + t) / 2), t, (0, y / 2 + t, z + t), ('x', -(180 - lean)))
    a = np.radians(lean)
    top = np.array([0, y / 2 + t + (y + t) * np.cos(a), z + t + (y + t) * np.sin(a)])
    slant = min(z * 0.5, x / 5)
    flap = polygon(
        [
            (-x / 2, 0),
            (x / 2, 0),
            (x / 2, -z * 0.5),
            (x / 2 - slant, -z),
            (-x / 2 + slant, -z),
            (-x / 2, -z * 0.5),
        ]
    )
    # A short flap of the lid hangs forward. A long one would hide the box that way, so it points up.
    board(p, flap, t, tuple(top), ('x', 12 if z < 0.6 * y else -50))
    art_on(art, (0, -y / 2 - t - 0.15, (z + t) / 2), (1, 0, 0), (0, 0, 1), x * 0.8, z * 0.78)
    inner = np.array([0, y / 2 + t + (y + t) / 2 * np.cos(a), z + t + (y + t) / 2 * np.sin(a)]) - np.array(
        [0, np.sin(a), -np.cos(a)]
    ) * (t + 0.3)
    art_on(art, inner, (1, 0, 0), (0, np.cos(a), np.sin(a)), x * 0.7, y * 0.7)


def stood_sleeve(p, art):
    """Shows the tray pulled out by a third."""
    x, y, z = p.length, p.width, p.height
    t = max(p.thickness, 0.012 * max(x, y, z))
    tray = rect(x, y)
    out = x * 0.34
    board(p, offset(tray, -t), t, (out, 0, t))
    board(p, diff(tray, offset(tray, -t)), z, (out, 0, t))
    side = diff(rect(y + 2.4 * t, z + 2.4 * t), rect(y + 0.4 * t, z + 0.4 * t))
    body = cake([(side, 0, x, 'Sleeve')], {'Sleeve': p.box_color})
    body = moved(turned(turned(body, 'x', 90), 'z', 90), -x / 2, 0, (z + 2.4 * t) / 2)
    for b in body:
        pictures.shown(b)
    art_on(art, (0, 0, z + 2.4 * t + 0.2), (1, 0, 0), (0, 1, 0), x * 0.8, y * 0.8)
    art_on(art, (0, -y / 2 - 1.2 * t - 0.15, z / 2 + t), (1, 0, 0), (0, 0, 1), x * 0.7, z * 0.7)


MOCKUPS = {'tuck_end': stood_tuck, 'mailer': stood_mailer, 'sleeve': stood_sleeve}
