"""Skulls as fields (see field.py), for models, minis and spooky decorations.

skin('Skull', p.bone, above(skull(10)), (-12, -12, 0), (12, 12, 24), 0.4)
"""

import numpy as np

from . import field as f


def skull(r=10.0, at=(0, 0, 0), jaw=True):
    """A human skull that faces the front. `r`: radius of the crown; `at`: middle of the jaw's lower edge."""
    k = r / 10

    def place(p):
        return (p - at) / k

    cranium = f.egg((0, 2.6, 14.6), (9.6, 11.6, 9.4))
    face = f.blend(2.4, f.egg((0, -5, 9.4), (6.6, 4.4, 6.6)), f.egg((0, -6.4, 14.8), (7.4, 3.4, 3)))
    cheeks = f.mirrored(f.chain([(5, -7.6, 9), (7.8, -4.6, 9.6), (8.6, 1, 10.6)], [1.9, 1.3]))
    upper = f.egg((0, -6.6, 5.4), (4.4, 3.6, 2.8))
    parts = [cranium, face, upper]
    whole = f.blend(0.8, f.blend(2.4, *parts), cheeks)
    if jaw:
        bone = f.blend(
            1.2,
            f.mirrored(f.chain([(7, 1, 8), (6.4, -0.4, 3.2), (3.4, -7.2, 1.7)], [1.5, 1.9])),
            f.egg((0, -7.6, 1.9), (4.4, 2.5, 2.1)),
        )
        whole = f.blend(0.8, whole, bone)
    sockets = f.mirrored(f.egg((3.7, -9.6, 11.6), (2.7, 4.2, 2.6), f.turned(y=10)))
    nose = f.blend(
        0.6, f.mirrored(f.egg((0.8, -10, 7.6), (0.9, 3, 1.3))), f.egg((0, -10, 8.9), (0.7, 3, 1.4))
    )
    teeth = [f.cube((x, -10.6, 4.1), (0.42, 3.6, 3.4), 0.15) for x in (-3, -1.5, 0, 1.5, 3)]
    bite = f.cube((0, -10.4, 4.0), (8.4, 3.2, 0.5), 0.2)
    temples = f.mirrored(f.egg((10.6, -3.6, 13), (2, 4, 3.4)))
    carved = f.cut(f.cut(whole, temples, soft=1.5), sockets, nose, soft=0.8)
    carved = f.cut(carved, bite, *teeth)
    return lambda p: carved(place(np.asarray(p, float))) * k
