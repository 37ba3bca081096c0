"""Poses, pose sliders and motion clips, for people and for animals on four legs.

A limb either points somewhere or reaches for something. ('to', upper, lower) gives the directions of its two halves.
('reach', place, elbow) gives a place on the body, and the direction of the elbow. All directions are (outwards,
forwards, up), so one row serves both sides.
"""

from math import cos, pi, sin

import numpy as np

from .field import unit
from .rig import between, mix, turn

POSES = {
    'standing': {'arms': ('to', (0.34, 0, -1), (0.2, 0.16, -1)), 'legs': ((0.05, 0, -1), (0.02, 0, -1))},
    'relaxed': {
        'arms': ('to', (0.4, -0.06, -1), (0.12, 0.36, -1)),
        'leg_l': ((0.2, 0.2, -1), (0.1, -0.12, -1)),
        'leg_r': ((0.05, -0.02, -1), (0.02, 0, -1)),
        'hips': (0, -3, -6),
        'chest': (2, 4, 5),
        'head': (2, -4, 6),
    },
    'hips': {
        'arms': ('reach', 'waist', (1, -0.3, 0.1)),
        'legs': ((0.16, 0, -1), (0.1, 0, -1)),
        'chest': (-3, 0, 0),
        'head': (0, 3, 0),
    },
    'wave': {
        'arm_r': ('to', (0.95, 0.1, 0.42), (0.3, 0.12, 1), (-1, 0.15, 0.2)),
        'hands_r': 'open',
        'arm_l': ('to', (0.36, 0, -1), (0.2, 0.2, -1)),
        'legs': ((0.08, 0, -1), (0.03, 0, -1)),
        'chest': (0, 4, 0),
        'head': (0, 6, 0),
    },
    'crossed': {
        'arm_l': ('reach', 'fold_up', (1, 0.35, -0.5)),
        'arm_r': ('reach', 'fold_low', (1, 0.35, -0.6)),
        'legs': ((0.14, 0, -1), (0.08, 0, -1)),
        'chest': (-4, 0, 0),
        'head': (-2, 0, 0),
    },
    'walk': {
        'leg_l': ((0.02, 0.48, -1), (0.02, 0.1, -1)),
        'leg_r': ((0.02, -0.3, -1), (0.02, -0.75, -1)),
        'foot_r': 34,
        'foot_l': -12,
        'arm_r': ('to', (0.24, 0.42, -1), (0.08, 0.95, -0.8)),
        'arm_l': ('to', (0.28, -0.5, -1), (0.2, -0.12, -1)),
        'chest': (3, 0, 8),
        'hips': (0, 0, -6),
    },
    'run': {
        'leg_l': ((0.02, 1.05, -0.75), (0.02, -0.25, -1)),
        'leg_r': ((0.02, -0.5, -1), (0.02, -1, -0.12)),
        'foot_r': 60,
        'arm_r': ('to', (0.32, 0.6, -0.8), (-0.1, 0.9, 0.6)),
        'arm_l': ('to', (0.4, -0.9, -0.6), (0.2, 0.35, -0.9)),
        'chest': (10, 0, 14),
        'hips': (8, 0, -10),
        'head': (-12, 0, -3),
    },
    'sit': {
        'legs': ((0.2, 1, -0.06), (0.06, 0.06, -1)),
        'arms': ('reach', 'knee', (1, -0.3, -0.2)),
        'chest': (-2, 0, 0),
    },
    'hero': {
        'arms': ('reach', 'waist', (1, -0.2, 0.2)),
        'legs': ((0.34, 0.02, -1), (0.26, 0, -1)),
        'chest': (-7, 0, 0),
        'head': (-4, 0, 14),
        'hands': 'fist',
    },
    'hold': {
        'arm_r': ('to', (0.5, 0.12, -1), (0.3, 1, 0.12), (0.34, 0.16, 1)),
        'arm_l': ('to', (0.4, -0.05, -1), (0.2, 0.26, -1)),
        'legs': ((0.12, 0, -1), (0.07, 0, -1)),
        'chest': (0, 0, 6),
        'hands_r': 'grip',
    },
    'grip2': {
        'arm_r': ('reach', 'front_low', (1, -0.1, -0.6), (0.3, 0.3, 1)),
        'arm_l': ('reach', 'front_high', (1, -0.1, -0.6), (-0.3, 0.3, 1)),
        'leg_l': ((0.22, 0.2, -1), (0.12, -0.05, -1)),
        'leg_r': ((0.22, -0.16, -1), (0.16, -0.2, -1)),
        'chest': (2, 0, -6),
        'hands': 'grip',
    },
    'think': {
        'arm_r': ('reach', 'chin', (0.6, 0.5, -1)),
        'arm_l': ('reach', 'elbow', (1, 0.3, -0.6)),
        'legs': ((0.08, 0, -1), (0.04, 0, -1)),
        'head': (5, -8, -8),
        'hands_r': 'relaxed',
    },
}
# Poses on four legs. Arms are the front legs.
ANIMAL = {
    'standing': {},
    'walk': {
        'arm_l': ((0, 0.45, -1), (0, 0.0, -1)),
        'arm_r': ((0, -0.35, -1), (0, -0.5, -1)),
        'leg_l': ((0, -0.1, -1), (0, -0.6, -1)),
        'leg_r': ((0, 0.6, -1), (0, -0.05, -1)),
        'head': (-3, 0, 6),
        'tail': (0, 12, 0),
    },
    'run': {
        'arms': ((0, 1, -0.7), (0, 0.8, -0.8)),
        'legs': ((0, -0.5, -1), (0, -1.1, -0.6)),
        'chest': (-6, 0, 0),
        'head': (4, 0, 0),
        'tail': (-14, 0, 0),
    },
    'gather': {
        'arms': ((0, -0.6, -1), (0, -0.9, -0.8)),
        'legs': ((0, 0.85, -0.8), (0, 0.55, -1)),
        'chest': (8, 0, 0),
        'head': (-6, 0, 0),
        'tail': (10, 0, 0),
    },
    'sit': {'sit': 1, 'tail': (10, 0, 14)},
    'wave': {'sit': 1, 'arm_r': ((0.35, 1, 0.1), (0.1, 0.7, 0.9)), 'head': (0, 10, 0), 'tail': (0, 18, 0)},
    'relaxed': {'head': (4, 8, 14), 'tail': (0, 16, 0)},
    'hero': {
        'head': (-12, 0, 0),
        'chest': (-5, 0, 0),
        'arm_l': ((0, 0.5, -1), (0, -0.7, -1)),
        'tail': (-16, 0, 0),
    },
    'think': {'sit': 1, 'head': (4, 18, 10)},
}
HANDS = {'open': (0, 0, 0), 'relaxed': (24, 26, 10), 'fist': (78, 92, 46), 'grip': (66, 88, 40)}
SLIDERS = [
    ('head_turn', 'Turn the head', -60, 60),
    ('head_tilt', 'Tilt the head', -30, 30),
    ('head_nod', 'Nod', -30, 30),
    ('arm_l', 'Left arm up', -30, 150),
    ('arm_r', 'Right arm up', -30, 150),
    ('elbow', 'Bend the elbows', -20, 100),
    ('stride', 'Stride', -45, 45),
    ('twist', 'Twist the body', -45, 45),
]


def bend(nod=0.0, tilt=0.0, yaw=0.0):
    """A rotation from three angles in degrees: forwards, tilted to the figure's left, turned to its left."""
    return turn((0, 0, 1), yaw) @ turn((0, 1, 0), tilt) @ turn((1, 0, 0), nod)


def reach(fig, spot, room=0.0):
    """Where the wrist goes to reach a place on this body. `room`: thickness of the clothes around the waist."""
    R, A, L, h = fig.R, fig.A, fig.L, fig.spec['hand']
    ring = lambda z: [np.interp(z, R[:, 0], R[:, i]) for i in (1, 2, 3)]
    shoulder, z0 = A[0][2], L[0][2]
    span = shoulder - z0
    long = np.linalg.norm(A[1] - A[0]) + np.linalg.norm(A[2] - A[1])
    thick = 2.2 * h + 1.5
    if spot == 'waist':
        z = z0 + span * 0.34
        w, d, y = ring(z)
        return (w + thick + 1 + room, 0.5, z + 1.5)
    if spot in ('fold_up', 'fold_low'):
        z = z0 + span * (0.62 if spot == 'fold_up' else 0.46)
        w, d, y = ring(z)
        out = 0.28 if spot == 'fold_up' else 0.12
        return (-w * out, d - y + thick + (4.2 if spot == 'fold_up' else 1.4), z)
    if spot == 'knee':
        return (L[0][0] - fig.mid + 9, np.linalg.norm(L[1] - L[0]) * 0.95, z0 + fig.spec['legr'][1] + thick)
    if spot == 'chin':
        return (1 + 0.1 * fig.w, 0.74 * fig.w - fig.c[1] + thick, fig.c[2] - 1.0 * fig.w * fig.tall - 8 * h)
    if spot == 'elbow':
        z = z0 + span * 0.5
        w, d, y = ring(z)
        return (-w * 0.42, d - y + thick + 1, z)
    # Two fists, one above the other, in front of the body.
    z = z0 + span * 0.45
    w, d, y = ring(z)
    far = d - y + long * 0.62
    # The wrists stay on their own sides. Only the hands meet.
    return (6.0 * h, far, z if spot == 'front_low' else z + 6.6 * h)


def tiptoe(L, degrees):
    """Returns the rotations `L` with the heels lifted, as in high shoes."""
    if not degrees:
        return L
    up = {foot: L.get(foot, np.eye(3)) @ turn((1, 0, 0), degrees) for foot in ('foot_l', 'foot_r')}
    return {**L, **up}


def hindered(pose, held):
    """True if an arm can't take part in the pose because of what it holds. Nobody folds their arms with an axe in
    the hand."""
    p = POSES.get(pose, {})
    return pose != 'grip2' and any((p.get('arm_' + s) or p.get('arms') or 'to')[0] == 'reach' for s in held)


def planted(fig, pose='standing', *more):
    """Rotations of all bones, as from `solve`. But a figure that walks or runs has its front foot flat on the
    ground, because no print stands on the toes of the back foot."""
    if pose not in ('walk', 'run') or fig.four_legs or 'foot' not in fig.spec:
        return solve(fig, pose, *more)
    s, ankle = fig.spec['foot'], fig.L[2]
    sole = np.array([(ankle[0], ankle[1] + y * s, -2.6) for y in (9, -18)])
    for lift in range(0, 90, 5):
        L = solve(fig, pose, *more, lift=lift)
        (R, t), (Q, u) = (fig.rig.place(L)['foot' + side] for side in ('_l', '_r'))
        front, back = sole @ R.T + t, sole * (-1, 1, 1) @ Q.T + u
        if back[:, 2].min() > front[:, 2].min() + 0.5:
            break
    return L


def solve(fig, pose='standing', hands='auto', sliders=None, held=(), tail=False, room=0.0, lift=None):
    """Rotations of all bones in a pose. `held`: the sides ('l', 'r') whose hands hold something. `tail`: both legs
    are in one fish's tail. `room`: how far clothes keep the hands off the waist. `lift`: how much further the right
    knee bends, while the left foot is level."""
    if pose == 'rest' and not any((sliders or {}).values()):
        return {}
    table = ANIMAL if fig.four_legs else POSES
    p = table.get(pose, table['standing'])
    if lift is not None:
        thigh, shin = p['leg_r']
        p = {**p, 'foot_l': 0, 'leg_r': (thigh, turn((1, 0, 0), -lift) @ shin)}
    v = {k: float(np.clip(float((sliders or {}).get(k, 0)), lo, hi)) for k, _, lo, hi in SLIDERS}
    L = {
        'hips': bend(*p.get('hips', (0, 0, 0))),
        'chest': bend(*p.get('chest', (0, 0, 0))) @ bend(0, 0, v['twist']),
        'head': bend(*p.get('head', (0, 0, 0))) @ bend(v['head_nod'], v['head_tilt'], v['head_turn']),
    }
    if 'tail' in fig.rig.bones:
        L['tail'] = bend(*p.get('tail', (0, 0, 0)))
    if fig.four_legs:
        return four(fig, p, v, L)
    joint = fig.rig.joint
    for side, x in (('_l', 1), ('_r', -1)):
        m = np.array([x, -1, 1.0])
        arm = p.get('arm' + side) or p.get('arms')
        rest = [joint(b + side) for b in ('arm', 'fore', 'hand')]
        a0, b0 = rest[1] - rest[0], rest[2] - rest[1]
        thumb = None
        if side[1] in held and hindered(pose, side[1]):
            arm = POSES['hold']['arm' + side]
        if side == '_r' and 'r' in held and pose in ('standing', 'relaxed', 'walk'):
            # In a hanging hand, a balloon would point sideways and a sword at the ground.
            arm = POSES['hold']['arm_r']
        if arm[0] == 'to':
            up, low = m * arm[1], m * arm[2]
            if len(arm) > 3:
                thumb = m * arm[3]
        else:
            # Calculate the goal relative to the chest, so that the hands stay on the body when it leans.
            goal = np.array(reach(fig, arm[1], room)) * (x, -1, 1) + (fig.mid, 0, 0) - rest[0]
            up, low = elbow(goal, np.linalg.norm(a0), np.linalg.norm(b0), m * arm[2])
            if len(arm) > 3:
                thumb = m * arm[3]
        if pose == 'wave' and side[1] in held:
            # Something in the waving hand must point forwards, not at the face.
            thumb = m * (0.2, 1, 0.2)
        if pose == 'run' and side[1] in held:
            thumb = m * (0.5, -0.35, 0.9)
        lift = v['arm' + side]
        if lift:
            R = turn((0, -x, 0), lift)
            up, low = R @ up, R @ low
        A = between(a0, up)
        if v['elbow']:
            axis = np.cross(unit(up), m * (0, 1, 0.15))
            low = turn(axis, v['elbow']) @ low
        B = A.T @ between(A @ b0, low) @ A
        t, n = fig.palm[1] * (x, 1, 1), fig.palm[2] * (x, 1, 1)
        along = unit(b0)
        hand = np.eye(3)
        if thumb is not None:
            G = A @ B
            want = unit(thumb - (thumb @ unit(low)) * unit(low))
            have = G @ t
            ang = np.degrees(np.arctan2(np.cross(have, want) @ unit(low), have @ want))
            # Half of the rotation happens in the forearm, as with people.
            B = B @ turn(along, ang / 2)
            hand = turn(along, ang / 2)
        L['arm' + side], L['fore' + side], L['hand' + side] = A, B, hand
        word = hands
        if word == 'auto':
            word = 'grip' if side[1] in held else p.get('hands' + side) or p.get('hands') or 'relaxed'
        k, e, th = HANDS[word]
        curl = np.cross(along, n)
        L['fing' + side], L['tip' + side] = turn(curl, k), turn(curl, e)
        L['thumb' + side] = turn(along, -x * th * 0.6) @ turn(curl, th * 0.5)
        leg = p.get('leg' + side) or p['legs']
        if tail:
            leg = [(0, *way[1:]) for way in p.get('leg_l') or p['legs']]
        stride = turn((1, 0, 0), -x * v['stride'])
        thigh, shin = stride @ (m * leg[0]), stride @ (m * leg[1])
        rest = [joint(b + side) for b in ('leg', 'shin', 'foot')]
        T = between(rest[1] - rest[0], L['hips'].T @ thigh)
        S = T.T @ between(T @ (rest[2] - rest[1]), L['hips'].T @ shin) @ T
        L['leg' + side], L['shin' + side] = T, S
        # Keep the feet level, and turn them out a little.
        G = L['hips'] @ T @ S
        L['foot' + side] = (
            G.T @ turn((0, 0, 1), x * 9) @ turn((1, 0, 0), p.get('foot' + side, 0) - 0.5 * x * v['stride'])
        )
    return L


def elbow(goal, a, b, hint):
    """The directions of upper arm and forearm that bring the wrist to `goal`, with the elbow towards `hint`."""
    d = np.linalg.norm(goal)
    far = min(d, (a + b) * 0.995)
    to = goal / d
    c = (a * a + far * far - b * b) / (2 * a * far)
    c = np.clip(c, -1, 1)
    side = unit(hint - (hint @ to) * to)
    up = a * (c * to + np.sqrt(1 - c * c) * side)
    return up / a, (to * far - up) / b


def four(fig, p, v, L):
    sit, bird = p.get('sit', 0), fig.a.get('bird')
    if sit and bird:
        return L | perched(fig)
    joint = fig.rig.joint
    if sit:
        L['hips'] = turn((1, 0, 0), -fig.sit[0])
        L['head'] = L['head'] @ turn((1, 0, 0), fig.sit[0] * 0.8)
        if 'tail' in L:
            # Make the tail level again, then lift it until its end isn't in the ground.
            root, end = fig.rig.joint('tail'), np.array(fig.a['tail'][-1])
            hip = fig.rig.joint('hips')
            floor = fig.a['tailr'][-1] + 1 - fig.a['spine'][-1][2] - (L['hips'] @ (root - hip))[2]
            for lift in range(0, 120, 6):
                if (turn((1, 0, 0), lift) @ (end - root))[2] > floor:
                    break
            L['tail'] = turn((1, 0, 0), fig.sit[0] + lift) @ L['tail']
    H = L['hips']
    for side, x in (('_l', 1), ('_r', -1)):
        m = np.array([x, -1, 1.0])
        for bone, low, end, key, G in (
            ('arm', 'fore', 'hand', 'arms', H @ L['chest']),
            ('leg', 'shin', 'foot', 'legs', H),
        ):
            rest = [joint(b + side) for b in (bone, low, end)]
            a0, b0 = rest[1] - rest[0], rest[2] - rest[1]
            way = p.get(bone + side) or p.get(key)
            if way:
                up, lo = m * way[0], m * way[1]
            elif sit and bone == 'leg':
                # Lift the knee until the paw is level with the seat.
                seat = fig.a['spine'][-1][2] - 3 - rest[2][2]
                rise = np.clip((0.975 * np.linalg.norm(b0) - seat) / np.linalg.norm(a0), 0.12, 0.8)
                up, lo = m * (0.32, np.sqrt(0.9 - rise**2), rise), m * (0.1, -0.2, -1)
            else:
                up, lo = a0, b0
            s = v['stride'] * (-x if bone == 'arm' else x)
            if s:
                up, lo = turn((1, 0, 0), s) @ up, turn((1, 0, 0), s) @ lo
            if bone == 'arm' and v['arm' + side]:
                R = turn((1, 0, 0), -v['arm' + side])
                up, lo = R @ up, R @ lo
            A = between(a0, G.T @ up)
            B = A.T @ between(A @ b0, G.T @ lo) @ A
            L[bone + side], L[low + side] = A, B
            level = (G @ A @ B).T
            L[end + side] = level if not way or lo[2] < -0.5 else np.eye(3)
    return L


def perched(fig):
    """The legs of a bird that sits on its belly. Its feet are visible in front."""
    out = {}
    belly = min(z - r for _, z, r in fig.a['spine'])
    for side, x in (('_l', 1), ('_r', -1)):
        for bone, low, end in (('arm', 'fore', 'hand'), ('leg', 'shin', 'foot')):
            hip, knee, ankle = (fig.rig.joint(b + side) for b in (bone, low, end))
            # If the knee is inside the belly, bend the leg there. Bending it at the hip would move the belly, too.
            bone, joint = (low, knee) if knee[2] > belly + 3 else (bone, hip)
            long = np.linalg.norm(ankle - joint)
            down = min((joint[2] - ankle[2] - belly) / long, 0.95)
            R = between(ankle - joint, (0.2 * x, -np.sqrt(1 - down * down), -down))
            out[bone + side], out[end + side] = R, R.T
    return out


def clip(fig, word, t, amount=1.0, held=()):
    """Rotations at time `t` of walk, run, wave or dance. One round goes from 0 to 1."""
    pair = lambda a: (solve(fig, a, held=held), swapped(fig, solve(fig, a, held=held)))
    still = solve(fig, 'standing', held=held)
    if word in ('walk', 'run'):
        a, b = pair(word)
        if fig.four_legs and word == 'run':
            # A gallop: first stretched out, then gathered under the body.
            b = solve(fig, 'gather')
        u = (1 - cos(2 * pi * t)) / 2
        L = mix(a, b, u)
        if not fig.four_legs:
            # Lift the leg that swings forwards. The standing leg is straight.
            for side, s in (('_l', 1), ('_r', -1)):
                up = max(0, -s * sin(2 * pi * t)) * (38 if word == 'walk' else 50)
                L['leg' + side] = turn((1, 0, 0), -up * 0.7) @ L['leg' + side]
                L['shin' + side] = turn((1, 0, 0), up * 1.2) @ L['shin' + side]
        return mix(still, L, amount)
    if word == 'wave':
        L = solve(fig, 'wave', held=held)
        swing = turn((0, 1, 0), 26 * amount * sin(4 * pi * t))
        bone = 'fore_r'
        G = L['arm_r']
        L[bone] = G.T @ swing @ G @ L[bone]
        L['head'] = L['head'] @ bend(0, 5 * sin(2 * pi * t))
        return L
    s, c = sin(2 * pi * t), cos(4 * pi * t)
    if fig.four_legs:
        L = solve(
            fig, 'standing', sliders={'arm_l': 50 * max(s, 0) * amount, 'arm_r': 50 * max(-s, 0) * amount}
        )
        L['head'] = L['head'] @ bend(8 * c, 14 * s * amount)
        L['hips'] = L['hips'] @ bend(0, 6 * s * amount)
        return L
    up = 62 * amount
    L = solve(fig, 'standing', 'auto', {'arm_l': 50 + up * s, 'arm_r': 50 - up * s, 'elbow': 60}, held)
    knee = 15 + 15 * c * amount
    for side, x in (('_l', 1), ('_r', -1)):
        k = knee + 18 * max(0, x * s) * amount
        L['leg' + side] = turn((1, 0, 0), -k) @ L['leg' + side]
        L['shin' + side] = turn((1, 0, 0), 2 * k) @ L['shin' + side]
        L['foot' + side] = turn((1, 0, 0), -k) @ L['foot' + side]
    L['hips'] = L['hips'] @ bend(0, 9 * s * amount, 12 * s * amount)
    L['chest'] = L['chest'] @ bend(0, -12 * s * amount, -16 * s * amount)
    L['head'] = L['head'] @ bend(4 * c, 8 * s * amount)
    return L


def swapped(fig, L):
    """The mirrored pose."""
    M = np.diag([-1.0, 1, 1])
    other = {'_l': '_r', '_r': '_l'}
    return {n[:-2] + other[n[-2:]] if n[-2:] in other else n: M @ R @ M for n, R in L.items()}
