"""Remembers what a part looked like when its settings made it. So other settings can keep what the owner has changed
since."""

from scene import parts


def remember(part, palette):
    """Call this right after the settings have made the part. `palette`: the colors that they gave it."""
    parts.note(part, made=[*parts.checksums(parts.shape(part, plain=True)), palette])


def palette(part, new):
    """The colors for the part's new surface. Colors that the owner has chosen stay."""
    now = parts.palette(part)
    *_, old = parts.facts(part).get('made', [now])
    if len(now) == 1 < len(old):
        return now * len(new)
    if len(now) != len(old):
        return new
    own = {a: b for a, b in zip(old, now) if a != b}
    return [own.get(c, c) for c in new]
