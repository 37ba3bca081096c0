"""Reads what was painted with a slicer's brush. If a face is only partly painted, the slicer stores how it is
halved again and again. Here, each of these parts becomes a separate face."""

import numpy as np


def split(points, faces, looks, codes, look_of):
    """`looks`: what each face looks like. `codes`: {face: the slicer's code for its paint}. `look_of`: returns the
    look of a filament, counted from 1. Returns the new points, faces and looks."""
    points, middles = points.tolist(), {}

    def middle(a, b):
        key = (a, b) if a < b else (b, a)
        if key not in middles:
            middles[key] = len(points)
            points.append([(p + q) / 2 for p, q in zip(points[a], points[b])])
        return middles[key]

    cut, left = set(), []
    for face, code in codes.items():
        try:
            parts = strokes(code, faces[face].tolist(), middle)
        except (IndexError, ValueError):
            # A newer slicer may use another code. The face keeps its look.
            continue
        cut.add(face)
        left += [(part, look_of(filament) if filament else looks[face]) for part, filament in parts]
    # A face beside a split one also needs the new points on their common edge, or there would be a gap.
    halved = np.array([*middles], np.int64).reshape(-1, 2)
    sides = np.sort(faces[:, [[0, 1], [1, 2], [2, 0]]], 2) @ (len(points), 1)
    beside = np.isin(sides, halved @ (len(points), 1)).any(1)
    beside[[*cut]] = False
    left += [(faces[i].tolist(), looks[i]) for i in np.flatnonzero(beside)]
    beside[[*cut]] = True
    whole = np.flatnonzero(~beside)
    made, own = [], [looks[i] for i in whole]
    while left:
        (a, b, c), look = left.pop()
        for p, q, r in ((a, b, c), (b, c, a), (c, a, b)):
            m = middles.get((p, q) if p < q else (q, p))
            if m is not None:
                left += [((p, m, r), look), ((m, q, r), look)]
                break
        else:
            made.append((a, b, c))
            own.append(look)
    return np.array(points), np.concatenate([faces[whole], np.array(made, faces.dtype).reshape(-1, 3)]), own


def strokes(code, face, middle):
    """Returns [(corners, filament)]. Filament 0 means unpainted. The code is read from its end. Each digit either
    splits one to three sides of the next triangle, or paints it."""
    digits = [int(digit, 16) for digit in code]
    left, out = [face], []
    while left:
        digit, (a, b, c) = digits.pop(), left.pop()
        sides, which = digit & 3, digit >> 2
        if not sides:
            out.append(((a, b, c), which if which < 3 else 3 + digits.pop()))
            continue
        a, b, c = ((a, b, c), (b, c, a), (c, a, b))[which]
        if sides == 1:
            m = middle(b, c)
            left += [(a, b, m), (m, c, a)]
        elif sides == 2:
            m, n = middle(a, b), middle(a, c)
            left += [(a, m, n), (m, b, n), (b, c, n)]
        else:
            m, n, o = middle(a, b), middle(b, c), middle(c, a)
            left += [(a, m, o), (m, b, n), (n, c, o), (m, n, o)]
    return out
