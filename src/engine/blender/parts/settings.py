"""The settings that a part can have, and the values that they accept.

Each function returns one row of the catalogue's `params`. `clean` turns any value into one that the builder
accepts.
"""

import re

from kit.glyphs import FONTS
from wire import Refused

PHOTO_HINT = 'Pick a photo on this computer. It stays on this computer.'


def number(key, label, default, low, high, step=1, unit=None, hint=None):
    """A number. `unit`: 'mm', '%', 'deg', or None for a count or a factor."""
    return row(key, label, 'number', default, min=low, max=high, step=step, unit=unit, hint=hint)


def select(key, label, default, options):
    """A choice. `options`: for example {'round': 'Round', 'square': 'Square'}."""
    return row(key, label, 'select', default, options=[[k, v] for k, v in options.items()])


def color(key, label, default):
    return row(key, label, 'color', default)


def text(key, label, default, longest=16, **more):
    """A text. It can have a `placeholder`, a `hint` and these members:
    - `lines`: how many lines fit
    - `names`: how many names fit; the design makes a separate piece for each
    - `needed`: without this text, nothing would be left to make
    - `sample`: text that only pictures show, while the default is empty. Use it for phone numbers and dates,
      because an owner who changes only the name could overlook them.
    """
    return row(key, label, 'text', default, max=longest, **more)


def check(key, label, default=True):
    return row(key, label, 'check', default)


def photo(key='photo', label='Photo'):
    return row(key, label, 'photo', '', secret=True, hint=PHOTO_HINT)


def font(key='font', label='Lettering', default='pacifico', only=None):
    return select(key, label, default, {k: v for k, (v, _) in FONTS.items() if not only or k in only})


def any_font(key='font', label='Font', default='pacifico'):
    """Any of the fonts. The page knows them, so the row doesn't list them."""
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
    """Returns a valid value for the setting. Invalid values become the default. `as_sold`: a buyer was
    promised this size, so allow it even if the range is narrower now."""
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
        # Keep fractions of a millimeter: a board can be 18.5 mm thick.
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
    """Converts a clean value to what the part's function gets: for example a list of names, if each name
    becomes a piece. Raises an error if the text is too long, because nobody would notice that some of it was
    left out."""
    if row['type'] != 'text':
        return value
    if row.get('needed') and not value.strip():
        raise Refused(f'"{row["label"]}" is empty. Nothing can be made without it.')
    limit = row.get('names') or row.get('lines')
    # Also split names at commas, because buyers type them on one line.
    entries = [
        entry.strip() for entry in re.split('[\n,;]' if 'names' in row else '\n', value) if entry.strip()
    ]
    if limit and len(entries) > limit:
        noun = 'names' if 'names' in row else 'lines'
        raise Refused(f'Only {limit} {noun} fit. Left over: {", ".join(entries[limit:])}.')
    excess = value.strip()[row.get('max', len(value)) :].strip()
    if excess:
        raise Refused(f'Only {row["max"]} letters fit. Shorten it: "{excess[:30]}" is left over.')
    if not limit:
        return value
    return entries if 'names' in row else '\n'.join(entries)
