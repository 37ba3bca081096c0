"""Shades of '#rrggbb' colors."""


def mixed(a, b, t):
    p, q = ([int(c[i : i + 2], 16) for i in (1, 3, 5)] for c in (a, b))
    return '#' + ''.join(f'{round(x + (y - x) * t):02x}' for x, y in zip(p, q))


def dark(c, t=0.25):
    return mixed(c, '#120c14', t)


def light(c, t=0.3):
    return mixed(c, '#ffffff', t)
