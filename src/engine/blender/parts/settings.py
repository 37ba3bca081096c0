"""The settings that a part can have, and what may be typed into them.

Every function gives one row of the catalogue's `params`; `clean` makes any value fit for the builder.
"""

import re

from kit.glyphs import FONTS
from wire import Refused

PHOTO_HINT = 'Pick a photo on this computer. It stays on this computer.'


def number(key, label, default, low, high, step=1, unit=None, hint=None):
    """Pick the unit from 'mm', '%', 'deg'; without one it's a count or a factor."""
    return row(key, label, 'number', default, min=low, max=high, step=step, unit=unit, hint=hint)


def select(key, label, default, options):
    """`options`: {'round': 'Round', 'square': 'Square'}."""
    return row(key, label, 'select', default, options=[[k, v] for k, v in options.items()])


def color(key, label, default):
    return row(key, label, 'color', default)


def text(key, label, default, longest=16, **more):
    """Besides `placeholder` and `hint`: `lines` or `names`, how many it takes at most; for each of the names the design makes
    a piece. `needed`: without it nothing would be left, or nothing worth making. `sample`: with an empty default, what only
    pictures show. For a phone number or a date, which an owner who changes the name may overlook."""
    return row(key, label, 'text', default, max=longest, **more)


def check(key, label, default=True):
    return row(key, label, 'check', default)


def photo(key='photo', label='Photo'):
    return row(key, label, 'photo', '', secret=True, hint=PHOTO_HINT)


def font(key='font', label='Lettering', default='pacifico', only=None):
    return select(key, label, default, {k: v for k, (v, _) in FONTS.items() if not only or k in only})


def any_font(key='font', label='Font', default='pacifico'):
    """Any of the fonts: the page knows them, so the row needn't list them."""
    return row(key, label, 'font', default)


def row(key, label, kind, default, **members):
    return {
        'key': key,
        'label': label,
        'type': kind,
        'default': default,
        **{k: v for k, v in members.items() if v is not None},
    }


def clean(row, value, as_sold=False):
    """The value as the builder may rely on it; whatever makes no sense becomes the default. `as_sold`: a buyer was promised
    this size, also where the range is narrower by now."""
    kind, default = row['type'], row['default']
    if kind == 'number':
        if isinstance(value, bool):
            return default
        try:
            value = float(value)
        except (TypeError, ValueError):
            return default
        if value != value:
            return default
        if not as_sold:
            value = min(max(value, row['min']), row['max'])
        whole = all(float(row[k]).is_integer() for k in ('default', 'min', 'max', 'step'))
        # A board of 18.5 mm isn't 18 mm thick.
        exact = row.get('unit') == 'mm' and not value.is_integer()
        return int(round(value)) if whole and not exact else value
    if kind == 'select':
        return value if value in [o[0] for o in row['options']] else default
    if kind == 'font':
        return value if value in FONTS else default
    if kind == 'color':
        return value.lower() if isinstance(value, str) and re.fullmatch('#[0-9a-fA-F]{6}', value) else default
    if kind == 'check':
        return value if isinstance(value, bool) else default
    if not isinstance(value, str):
        return default
    if kind == 'text':
        value = ''.join(c for c in value if c == '\n' or c.isprintable())
        return value if row.get('lines') or row.get('names') else value.replace('\n', ' ')
    return value


def meant(row, value):
    """What the builder gets of a clean value: a list of names, where there is a piece for each. What doesn't fit is refused:
    nobody would notice that it was left out."""
    if row['type'] != 'text':
        return value
    if row.get('needed') and not value.strip():
        raise Refused(f'"{row["label"]}" is empty. Nothing can be made without it.')
    most = row.get('names') or row.get('lines')
    # Buyers type on one line.
    all_ = [one.strip() for one in re.split('[\n,;]' if 'names' in row else '\n', value) if one.strip()]
    if most and len(all_) > most:
        what = 'names' if 'names' in row else 'lines'
        raise Refused(f'Only {most} {what} fit. Left over: {", ".join(all_[most:])}.')
    rest = value.strip()[row.get('max', len(value)) :].strip()
    if rest:
        raise Refused(f'Only {row["max"]} letters fit. Shorten it: "{rest[:30]}" is left over.')
    if not most:
        return value
    return all_ if 'names' in row else '\n'.join(all_)
