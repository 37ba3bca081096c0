"""Checks whether a joint moves freely. Hinges and balls are turned step by step until surfaces touch. For snap
joints, the strain is calculated from how far their arm has to bend."""

import numpy as np
from mathutils import Matrix, Vector
from mathutils.bvhtree import BVHTree
from wire import Refused

from .kinds import KINDS, build

PLA_ONCE, PLA_OFTEN = 4.0, 2.0
"""How far PLA may be stretched, in percent: if it happens a few times, and if it happens again and again"""


LEAST_PLAY = {'hinge': 0.2, 'ball': 0.05}
"""In mm. With less play, the two sides grow together while they print, or don't fit into each other."""


def check(kind, values, size=1.0):
    """`size`: the part's scale in the model, which also changes its play."""
    joint = KINDS[kind].joint if kind in KINDS else None
    if not joint:
        raise Refused('Pick a hinge, a ball joint, a clip or a bolt first.')
    bodies, used = build(kind, values)
    gap = 'gap' if 'gap' in used else 'play'
    if gap in used:
        used[gap] = round(used[gap] * size, 3)
        if used[gap] < LEAST_PLAY.get(joint, 0):
            text = f'At this size it has only {used[gap]:.2g} mm of play, so it would stick. Make it larger, or give it more play.'
            return answer(kind, False, 0, text)
    return CHECKS[joint](kind, bodies, used)


def tree(bodies, matrix=None):
    from kit.body import joined

    whole = joined('', '#000000', bodies)
    points = whole.points
    if matrix is not None:
        m = np.array(matrix)
        points = points @ m[:3, :3].T + m[:3, 3]
    return BVHTree.FromPolygons(points.tolist(), whole.faces.tolist(), all_triangles=True)


def answer(kind, free, at, text, strain=None, most=None):
    return {
        'kind': kind,
        'free': free,
        'at': at,
        'text': text,
        'strain_pct': None if strain is None else round(strain, 2),
        'max_pct': most,
        'safe': free and (strain is None or strain <= most),
    }


def hinge(kind, bodies, v):
    from .kinds import hinge_radius

    fixed = tree([b for b in bodies if b.name == 'Left'])
    moving = [b for b in bodies if b.name == 'Right']
    center = Matrix.Translation((0, 0, hinge_radius(v['thick'])))
    for angle in range(0, 181, 5):
        turn = center @ Matrix.Rotation(np.radians(-angle), 4, 'Y') @ center.inverted()
        if fixed.overlap(tree(moving, turn)):
            if angle == 0:
                return answer(
                    kind,
                    False,
                    0,
                    'The two sides touch as they print, so they would stick together. Give it more play.',
                )
            return answer(kind, False, angle, f'It folds {angle - 5}° and then touches.')
    return answer(kind, True, 180, 'It folds freely all the way, 180°.')


def ball(kind, bodies, v):
    pin, socket = bodies
    low = socket.points.min(0)
    place = (low + socket.points.max(0)) / 2
    r = v['size'] / 2
    wall = max(1.6, r * 0.28)
    # Assemble the joint: turn the socket over and put it onto the ball.
    high = pin.points[:, 2].max() - r
    down = Matrix.Translation((0, 0, high)) @ Matrix.Rotation(np.pi, 4, 'X')
    down = down @ Matrix.Translation((-place[0], -place[1], -(wall + r + v['play'])))
    fixed = tree([pin])
    middle = Matrix.Translation((0, 0, high))
    for angle in range(0, 91, 3):
        turn = (
            middle
            @ Matrix.Rotation(np.radians(angle), 4, Vector((1, 0.3, 0)).normalized())
            @ middle.inverted()
        )
        if fixed.overlap(tree([socket], turn @ down)):
            if angle == 0:
                return answer(kind, False, 0, 'The ball touches its socket. Give it more play.')
            return answer(
                kind,
                angle > 15,
                angle - 3,
                f'It tilts {angle - 3}° to each side and turns all the way round.',
            )
    return answer(kind, True, 90, 'It tilts 90° to each side and turns all the way round.')


def snap(kind, bodies, v):
    if kind == 'clip':
        # Each arm is a beam that is curved by 115 degrees.
        bend = v['held'] * (1 - v['open'] / 100) / 2
        long = (v['held'] / 2 + v['thick'] / 2) * np.radians(115)
    else:
        bend, long = v['catch'], v['long']
    strain = 150 * v['thick'] * bend / long**2
    often = strain <= PLA_OFTEN
    if strain > PLA_ONCE:
        text = 'It would break. Make the arm longer or thinner, or let it catch less.'
    elif not often:
        text = 'It holds a few times. For daily use make the arm longer or thinner.'
    else:
        text = 'It snaps again and again without harm.'
    return answer(kind, strain <= PLA_ONCE, None, text, strain, PLA_OFTEN)


def thread(kind, bodies, v):
    if not v['nut']:
        return answer(kind, True, None, 'The bolt has no nut to turn on. Add one to check them together.')
    free = v['play'] >= 0.2
    text = 'The nut turns freely.' if free else 'The nut will be stiff. Give it 0.3 mm of play.'
    return answer(kind, free, v['play'], text)


CHECKS = {'hinge': hinge, 'ball': ball, 'snap': snap, 'thread': thread}
