"""Parts that settings have made: what the owner did to them since, which the next setting would undo."""

from scene import parts


def done(part, palette):
    """Right after its settings have made it, in these colours."""
    parts.note(part, made=[*parts.prints(parts.shape(part, plain=True)), palette])


def palette(part, new):
    """The colours of its new surface: those the owner chose for it stay."""
    now = parts.palette(part)
    *_, old = parts.facts(part).get('made', [now])
    if len(now) == 1 < len(old):
        return now * len(new)
    if len(now) != len(old):
        return new
    own = {a: b for a, b in zip(old, now) if a != b}
    return [own.get(c, c) for c in new]
