import numpy as np

from . import pose as poses
from . import rig
from .state import (
    all_posed,
    figure,
    grounded,
    lifted,
    moves,
    points,
    pressed_flat,
    put_points,
    record,
    values,
    weights,
    worn,
)


class Film:
    """A figure's motion in a video. The request's `kind` is 'pose' (from one pose to the next) or 'clip' (such as
    'walk')."""

    def __init__(self, part, spec):
        self.part, self.spec = part, spec
        self.fig, self.r = figure(part), record(part)
        old = moves(self.fig, self.r)
        self.rows = []
        for o in [part, *worn(part)]:
            names, W = weights(self.fig, self.r, o)
            if names != ['base']:
                P = points(o)
                self.rows.append((o, names, W, rig.posed(self.fig.rig, names, W, lifted(o), None, old), P))
        self.stands = {o.name: grounded(o) for o, *_ in self.rows}
        self.keys, self.seconds = [], float(spec.get('seconds', 4))
        if spec['kind'] == 'pose':
            t = 0.0
            for k in spec['keys']:
                word = self.r['pose'] if k['pose'] == 'current' else k['pose']
                L = poses.planted(
                    self.fig,
                    word,
                    k['hands'],
                    k['sliders'] or (values(self.r, 'pose') if k['pose'] == 'current' else {}),
                    self.r['held'],
                    self.r.get('tail', False),
                    self.r.get('room', 0),
                )
                if self.keys:
                    t += k['move']
                self.keys.append((t, t + k['hold'], L, k['ease']))
                t += k['hold']
            if spec.get('loop'):
                t += spec['keys'][0]['move']
                self.keys.append((t, t, self.keys[0][2], spec['keys'][0]['ease']))
            # The owner sets the length of the video. The poses keep their shares of it.
            self.scale = t / self.seconds if t else 1

    def turns(self, t):
        s = self.spec
        if s['kind'] == 'clip':
            rounds = {'walk': 1.0, 'run': 1.5, 'wave': 0.7, 'dance': 0.8}[s['clip']] * s.get('speed', 1)
            # Use whole rounds, so that the video can loop.
            rounds = max(1, round(rounds * self.seconds)) / self.seconds
            return poses.clip(self.fig, s['clip'], (t * rounds) % 1, s.get('amount', 1), self.r['held'])
        t *= self.scale
        before = self.keys[0]
        for k in self.keys:
            if t < k[0]:
                u = (t - before[1]) / max(k[0] - before[1], 1e-6)
                return rig.mix(before[2], k[2], eased(u, k[3]))
            if t <= k[1]:
                return k[2]
            before = k
        return before[2]

    def show(self, t):
        L = poses.tiptoe(self.turns(t), self.r.get('tiptoe', 0))
        new = self.fig.rig.place(L)
        rows = [(o, P) for o, _, P in all_posed(self.fig, [row[:4] for row in self.rows], new)]
        low = min(P[:, 2].min() for o, P in rows if self.stands[o.name])
        if self.spec.get('clip') == 'run':
            # A runner's feet both leave the ground between two steps.
            low -= 3.0 * abs(np.sin(2 * np.pi * t * 1.5)) * self.spec.get('amount', 1)
        for o, P in rows:
            P = P - (0, 0, low)
            if not self.stands[o.name]:
                P[:, 2] = pressed_flat(P[:, 2])
            put_points(o, P)

    def end(self):
        for o, _, _, _, P in self.rows:
            put_points(o, P)


def eased(u, ease):
    u = float(np.clip(u, 0, 1))
    return {'linear': u, 'in': u * u, 'out': u * (2 - u)}.get(ease, u * u * (3 - 2 * u))
