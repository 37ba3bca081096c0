"""Puts things on a figure or into its hands, exchanges them, and builds them again."""

import numpy as np

from parts import registry
from scene import made as noted, parts
from wire import Refused

from . import build, rig
from .fasten import fastened
from .outfits import OUTFITS
from .state import figure, moves, points, put_points, record, repose, worn
from .wearer import dark, light, tiptoe, worn_entry


def one_limb(id):
    """True if the part holds both legs together, as a fish's tail does."""
    return worn_entry(id).more.get('one_limb', False)


def slot(id):
    """The place that a part takes. A second part for the same place replaces the first."""
    entry = worn_entry(id)
    if entry.cat == 'hair' or entry.kind == 'base':
        return entry.cat if entry.cat == 'hair' else 'base'
    if entry.more.get('hat'):
        # Nobody can wear a crown around a top hat.
        return 'Hats'
    if one_limb(id):
        return 'Bottoms'
    if entry.sub in ('Hats', 'Bottoms', 'Shoes'):
        return entry.sub
    if entry.more.get('slot'):
        return entry.more['slot']
    if entry.sub == 'Tops':
        return f'top {entry.more.get("layer", 1)}'
    return id


def build_worn(fig, id, params, side='r', hatted=False):
    if fig.four_legs and not worn_entry(id).animals:
        raise Refused('That part fits people. Animals take hats, horns, wings and glasses.')
    entry = worn_entry(id)
    if one_limb(id) and not fig.four_legs:
        # A fish's tail is drawn around legs that are close together.
        bits = entry.bits(fig.closed, params, side, hatted)
        return build.from_bits(fig, [(c, s, 'fishtail') for c, s, _ in bits])
    bits = entry.bits(fig, params, side, hatted)
    return build.from_bits(fig, bits if entry.cat == 'hair' or entry.kind == 'base' else fastened(fig, bits))


def wear(part, id, params=None, color=None, last=True):
    """Puts a Library part on a figure. If more parts follow right away, set `last` to False: the figure is then
    adjusted to its clothes only once."""
    row = registry.find(id).row
    r, fig = record(part), figure(part)
    if r['body'] == 'own':
        raise Refused('Library parts fit the starter figures. Pick one of them first.')
    now = worn(part)
    side = None
    if row['kind'] == 'hold':
        side = worn_entry(id).more.get('hand', 'r')
        taken = {parts.facts(o)['side']: o for o in now if parts.facts(o).get('side')}
        if side in taken and parts.facts(taken[side])['design']['part'] != id:
            other = 'l' if side == 'r' else 'r'
            if other not in taken and not worn_entry(id).more.get('two'):
                side = other
        if side in taken:
            parts.remove(taken[side])
    else:
        taken = (slot(id), 'Shoes') if one_limb(id) else (slot(id),)
        for o in now:
            if not parts.facts(o).get('side') and slot(parts.facts(o)['design']['part']) in taken:
                parts.remove(o)
    s, palette, names, W = build_worn(fig, id, params or {}, side or 'r', hatted(part))
    built_palette = list(palette)
    if color:
        main = worn_entry(id).color.lower()
        palette = [color if c == main else retinted(c, main, color) for c in palette]
    new = parts.make(
        row['name'],
        s,
        palette,
        'worn',
        parts.matrix(part),
        on=parts.id_of(part),
        side=side,
        design={'part': id, 'params': params or {}},
        built=built_palette,
    )
    build.keep_weights(new.data, names, W)
    put_points(
        new, rig.posed(fig.rig, names, W, points(new), moves(fig, r)) if names != ['base'] else points(new)
    )
    noted.remember(new, built_palette)
    if last:
        changed(part, new)
    return new


def retinted(c, main, color):
    """Trims are shades of the part's main color, so they change with it. Returns the same shade of the new color."""
    for f in (dark, light):
        for t in np.arange(0.04, 0.81, 0.01):
            if f(main, round(float(t), 2)) == c:
                return f(color, round(float(t), 2))
    return c


def hatted(part):
    """The `hat` setting of what the figure wears, see wearer.py."""
    hats = (worn_entry(parts.facts(o)['design']['part']).more.get('hat') for o in worn(part))
    return next(filter(None, hats), False)


def changed(part, new=None):
    """Call this after something was put on or taken off. Hands close around what they hold, and hair goes under
    hats."""
    r = record(part)
    held = sorted({parts.facts(o)['side'] for o in worn(part) if parts.facts(o).get('side')})
    hat = hatted(part)
    designs = [parts.facts(o)['design'] for o in worn(part)]
    # On figures from older versions, high shoes were drawn around flat feet, so they are built again below.
    old = 'tiptoe' not in r
    tail = any(one_limb(d['part']) for d in designs)
    heels = max((tiptoe(d['part'], d['params']) for d in designs), default=0)
    if (
        tail != r.get('tail', False)
        or heels != r.get('tiptoe', 0)
        or held != r['held']
        or (new is not None and parts.facts(new).get('side'))
    ):

        def change(r):
            r['held'], r['tail'], r['tiptoe'] = held, tail, heels
            # With a hanging arm, a sword would point at the floor.
            if new is not None and parts.facts(new).get('side') and r['pose'] in ('standing', 'relaxed'):
                r['pose'] = 'hold'

        repose(part, r, change, True)
    else:
        repose(part, r, lambda r: None, True)
    if heels and old:
        for o in worn(part):
            if tiptoe(parts.facts(o)['design']['part'], {}):
                rewear(o)
    if hat != r.get('hat', False):
        r['hat'] = hat
        parts.note(part, figure=r)
        for o in worn(part):
            if worn_entry(parts.facts(o)['design']['part']).hairy:
                rewear(o)
    ground(part)


def ground(part):
    """Puts a figure with a base back on the plate."""
    group = [part, *worn(part)]
    low = parts.bounds(group)[0][2]
    if abs(low) > 1e-3 and any(parts.facts(o)['design']['part'].startswith('base_') for o in group[1:]):
        parts.drop(group)


def rewear(o, params=None):
    """Builds a worn part again, for the figure as it is now. Colors that the owner has changed stay."""
    f = parts.facts(o)
    part = parts.find(f['on'])
    fig, r = figure(part), record(part)
    params = f['design']['params'] if params is None else params
    s, palette, names, W = build_worn(fig, f['design']['part'], params, f.get('side') or 'r', hatted(part))
    now, was = parts.palette(o), f.get('built', [])
    mine = {a: b for a, b in zip(was, now) if a != b} if len(was) == len(now) else {}
    parts.reshape(o, s, [mine.get(c, c) for c in palette])
    build.keep_weights(o.data, names, W)
    if names != ['base']:
        put_points(o, rig.posed(fig.rig, names, W, points(o), moves(fig, r)))
    parts.note(o, design={'part': f['design']['part'], 'params': params}, built=palette)
    noted.remember(o, palette)
    return o


def dress(part, outfit, colors=()):
    if outfit not in OUTFITS:
        raise Refused("That outfit isn't there anymore. Pick another one.")
    if figure(part).four_legs:
        raise Refused('Outfits fit people. Put hats and wings on animals one by one.')
    for o in worn(part):
        if worn_entry(parts.facts(o)['design']['part']).cat != 'hair':
            parts.remove(o)
    out = []
    for i, (id, params, *own) in enumerate(OUTFITS[outfit]):
        tint = colors[i] if colors and i < len(colors) else own[0] if own else None
        out.append(wear(part, id, params, tint, last=False))
    changed(part, next((o for o in out if parts.facts(o).get('side')), None))
    return out
