"""The drawn outlines. Each can become a cookie cutter, a tag, an earring, a keycap or a wall picture.

    cat = shape('cat', 40)                  # fits into 40 x 40 mm, its middle at (0, 0)
    cat, lines = drawing('cat', 40)         # also the lines inside it, such as eyes and whiskers

In this folder, every function whose name doesn't begin with `_` is an outline. NAME_lines draws the details
of NAME. To add outlines, write kit/outlines/<topic>.py; any scale will do. `npm run parts -- outlines
OUT.png` shows all.
"""

from importlib import import_module
from pathlib import Path

from .. import work

found = {}


def drawn(name):
    if not found:
        for path in sorted(Path(__file__).parent.glob('*.py')):
            if path.stem == '__init__':
                continue
            module = import_module(f'{__package__}.{path.stem}')
            for key, value in vars(module).items():
                if getattr(value, '__module__', '') == module.__name__ and not key.startswith('_'):
                    found.setdefault(key, value)
    if name not in found:
        raise KeyError(f'No outline is called {name}.')
    return found[name]()


def names():
    try:
        drawn('')
    except KeyError:
        pass
    return [n for n in found if not n.endswith('_lines')]


def drawing(name, wide=30.0, high=None):
    """Returns the outline and its inner lines, both scaled to fit."""
    region = drawn(name)
    lines = drawn(f'{name}_lines') if f'{name}_lines' in found else []
    x0, y0, x1, y1 = work.box(region)
    f = min(wide / (x1 - x0), (high or wide) / (y1 - y0))
    fit = lambda r: work.scale(work.move(r, -(x0 + x1) / 2, -(y0 + y1) / 2), f)
    return fit(region), fit(lines)


def shape(name, wide=30.0, high=None):
    return drawing(name, wide, high)[0]


def emblem(name, wide=30.0, high=None):
    """The outline with its inner lines cut out, so that it works in one color."""
    outline, lines = drawing(name, wide, high)
    return work.diff(outline, lines) if lines else outline
