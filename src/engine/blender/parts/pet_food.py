"""Things for feeding pets and for walks."""

import numpy as np
from kit import field as f
from kit import props
from kit.cake import cake, sunk
from kit.colors import BROWN, CREAM, GREEN, INK, MUSTARD, NIGHT, RED, TEAL, WOOD
from kit.fits import DEEP, PLAY, THREAD_PLAY, lid_radius, peg, screw_jar, thread
from kit.household import over_door
from kit.outline import circle, curve, drop, polygon, rect, scatter, stroke
from kit.outlines import drawing, shape
from kit.pets import bowl, kibble
from kit.place import moved, stand, stick, turned
from kit.solid import ball, block, lathe, tube
from kit.text import text
from kit.work import both, box, diff, inter, mirror, move, offset, ring, scale, soften, spin, union

from .registry import part
from .settings import color, font, number, select
from .settings import text as words


def leash(x, y, z, tint=RED, drop=110.0):
    """For the picture: a leash that hangs from a hook."""
    out = []
    for k, s in enumerate((-1, 1, 0.3)):
        path = curve(
            [
                (x, y, z),
                (x + s * 8, y - 1, z - drop * 0.2),
                (x + s * (13 + 3 * k), y, z - drop * 0.6),
                (x + s * 5, y + 1, z - drop * (0.9 - 0.08 * k)),
                (x - s * 2, y, z - drop * 0.8),
            ]
        )
        out.append(tube('Leash', tint, path, 1, 8, section=rect(5, 2)))
    out.append(
        tube(
            'Clasp',
            props.SILVER,
            curve(
                [
                    (x + 1, y, z - drop * 0.72),
                    (x + 5, y, z - drop * 0.82),
                    (x, y, z - drop * 0.94),
                    (x - 5, y, z - drop * 0.82),
                ],
                closed=True,
            ),
            1.6,
            10,
            closed=True,
        )
    )
    return out


@part(
    id='raised_bowl_stand',
    name='Raised bowl stand',
    cat='petgear',
    sub='Feeding and walking',
    blurb='Four bones lift the bowl to a height that is kind to the neck. Made to measure for your bowl and your dog.',
    settings=[
        number('bowl', 'Bowl under its rim', 135, 80, 210, 1, 'mm'),
        number('high', 'Height', 90, 50, 160, 5, 'mm'),
        number('legs', 'Legs', 4, 3, 5),
        color('ring', 'Ring', TEAL),
        color('bones', 'Bones', CREAM),
    ],
    look={'tilt': 22, 'turn': 20},
)
def raised_bowl_stand(p):
    r = p.bowl / 2 + 0.8
    out = cake(
        [(diff(circle(r + 15, 120), circle(r, 120)), 0, 9, 'Ring', {'top': 1, 'foot': 1.5})], {'Ring': p.ring}
    )
    high = p.high - 6
    # Cut the feet of the bones flat, because they would otherwise stand on a point. They print upside down,
    # so their knobs need a shape without overhangs.
    knob = min(11.0, high * 0.16)
    foot = both(move(drop(knob), knob * 0.72, -high / 2 + knob * 0.62))
    leg = soften(union(foot, scale(foot, 1, -1), rect(knob * 1.5, high)), 0, 3)
    leg = inter(leg, rect(200, high))
    bone = stand(
        cake([(leg, 0, 12, 'Bones', {'top': 1.6, 'foot': 1})], {'Bones': p.bones}), 0, 6, high / 2 + 6
    )
    out += [
        b
        for i in range(p.legs)
        for b in turned(moved(turned(bone, 'z', 90), r + 8.5), 'z', 360 * i / p.legs + 45)
    ]
    up = moved(turned(out, 'x', 180), 0, 0, p.high)
    return out, up + bowl(r - 3, min(48, p.high * 0.6), p.high)


@part(
    id='name_bowl_stand',
    name='Name bowl stand',
    cat='petgear',
    sub='Feeding and walking',
    blurb='Water and food side by side, with the name of the boss in front.',
    note='Prints upside down. Add felt or rubber feet so that it stays put.',
    settings=[
        words('name', 'Name', 'Luna', 12),
        font(default='luckiest-guy'),
        number('bowl', 'Bowls under their rim', 94, 60, 104, 1, 'mm'),
        number('high', 'Height', 65, 40, 110, 5, 'mm'),
        color('stand', 'Stand', WOOD),
        color('ink', 'Name color', CREAM),
    ],
    look={'tilt': 24, 'turn': 14},
)
def name_bowl_stand(p):
    r, h = p.bowl / 2 + 0.6, p.high
    # Leave room between the two bowls for their rims.
    w, d, far = 4 * r + 34, 2 * r + 24, r + 9
    outer = rect(w, d, d * 0.36)
    holes = both(move(circle(r, 96), far))
    # The stand is modeled upright but prints upside down.
    body = cake(
        [
            (diff(outer, offset(outer, -3.6)), 0, h, 'Stand'),
            (diff(outer, holes), h - 5, h, 'Stand', {'top': 0.8}),
        ],
        {'Stand': p.stand},
    )
    room = w - d * 0.72 - 6
    name = text(p.name, h * 0.52, p.font, fit=(room, h * 0.62), thick=0.2)
    sign = [(move(name, 0, h * 0.46), 0, 1.2, 'Name')]
    paw = shape('paw', h * 0.26)
    if name and box(name)[2] + h * 0.36 < room / 2:
        sign.append((both(move(paw, box(name)[2] + h * 0.22, h * 0.46)), 0, 1.2, 'Name', {}))
    up = body + stand(cake(sign, {'Name': p.ink}), 0, -d / 2 + 0.5)
    flat = moved(turned(up, 'x', 180), 0, 0, h)
    water = lathe('Water', '#a9d3dd', [(0, h - 16), (r * 0.88, h - 16), (r * 0.88, h - 8), (0, h - 8)], 60)
    return flat, up + moved(bowl(r - 3, min(34, h * 0.7), h), -far) + moved(
        [*bowl(r - 3, min(34, h * 0.7), h, False), water], far
    )


@part(
    id='leash_wall_hook',
    name='Dachshund leash hook',
    cat='petgear',
    sub='Feeding and walking',
    blurb='A long dog for the hallway, with two hooks for leash and collar between its legs.',
    note='Two screws or strong tape.',
    settings=[
        number('long', 'Length', 190, 130, 240, 5, 'mm'),
        number('hooks', 'Hooks', 2, 1, 4, hint='A short dog carries three.'),
        words('name', 'Name', 'Walkies!', 12),
        color('dog', 'Dog', BROWN),
        color('ink', 'Name and collar', MUSTARD),
    ],
    look={'tilt': 12, 'turn': 14, 'wall': True},
)
def leash_wall_hook(p):
    l = p.long
    # Limit the number of hooks, so that the head of a screw fits between two of them.
    hooks = min(p.hooks, 1 + int(l * 0.34 / 20))
    dog, lines = drawing('dachshund', l)
    x0, y0, x1, y1 = box(dog)
    body_y = 0.03 * l
    name = text(p.name, l * 0.09, 'pacifico', fit=(l * 0.4, l * 0.11), thick=0.2)
    layers = [
        (soften(dog, 0, 1), 0, 6, 'Dog', {'top': 1.6}),
        (lines, 6, 7, 'Name'),
        (move(name, -l * 0.03, body_y), 6, 7.4, 'Name'),
    ]
    bar = move(rect(l * 0.5, max(11, l * 0.06), 3), 0, y0 + l * 0.09)
    layers.insert(1, (bar, 0, 6, 'Dog', {'top': 1}))
    # The screws are between the hooks.
    apart = l * (0.1, 0.07, 0.085, 0.113)[hooks - 1]
    layers += [(both(move(circle(q), apart, y0 + l * 0.09)), z, 99, None) for q, z in ((2.1, -1), (3.8, 4))]
    out = cake(layers, {'Dog': p.dog, 'Name': p.ink})
    xs = (np.arange(hooks) - (hooks - 1) / 2) * l * 0.34 / max(1, hooks - 1)
    for x in xs:
        out += peg('Name', p.ink, x, y0 + l * 0.07, 3, 24, 3.8)
    return out, stand(out) + leash(xs[0], -18, y0 + l * 0.12, RED, l * 0.56)


@part(
    id='name_leash_hook_rack',
    name='Leash rack with name',
    cat='petgear',
    sub='Feeding and walking',
    blurb="A big bone with your dog's name. Leash, harness and raincoat hang below it.",
    note='Two screws.',
    settings=[
        words('name', 'Name', 'Charlie', 12),
        font(default='lobster'),
        number('long', 'Length', 220, 140, 240, 5, 'mm'),
        number('hooks', 'Hooks', 3, 1, 5),
        color('bone', 'Bone', CREAM),
        color('ink', 'Name color', TEAL),
        color('hook', 'Hooks color', RED),
    ],
    look={'tilt': 12, 'turn': 14, 'wall': True},
)
def name_leash_hook_rack(p):
    l = p.long
    bone = shape('bone', l)
    x0, y0, x1, y1 = box(bone)
    bone = [q * (1, 1.15) for q in bone]
    name = text(p.name, l * 0.14, p.font, fit=(l * 0.6, l * 0.17), thick=0.2)
    screws = both(move(circle(2.2), l * 0.42, 0))
    out = cake(
        [
            (bone, 0, 6, 'Bone', {'top': 2, 'foot': 0.4}),
            (ring(offset(bone, -3), 1.8), 6, 6.8, 'Name'),
            (name, 6, 7.8, 'Name', {'top': 0.3}),
            (screws, -1, 20, None),
        ],
        {'Bone': p.bone, 'Name': p.ink},
    )
    xs = (np.arange(p.hooks) - (p.hooks - 1) / 2) * l * 0.56 / max(1, p.hooks - 1)
    low = -0.115 * l
    tabs = cake(
        [(union(*[move(rect(20, 26, 8), x, low) for x in xs]), 0, 5, 'Hooks', {'top': 1.4})],
        {'Hooks': p.hook},
    )
    for x in xs:
        tabs += peg('Hooks', p.hook, x, low - 5, 3, 22, 3.6)
    return out + tabs, stand(out + tabs) + leash(xs[0], -17, low, TEAL, l * 0.4) + (
        leash(xs[-1], -17, low, MUSTARD, l * 0.32) if p.hooks > 1 else []
    )


@part(
    id='poop_bag_dispenser',
    name='Bone bag dispenser',
    cat='petgear',
    sub='Feeding and walking',
    blurb='A bone on the leash that hides a roll of bags. Pull one through the slot in its side.',
    note='For usual rolls up to 38 mm thick and 62 mm long. The lid is pressed on.',
    settings=[
        number('roll', 'Roll thickness', 36, 28, 42, 1, 'mm'),
        words('name', 'Name', 'Rex', 8),
        color('case', 'Bone', TEAL),
        color('lid', 'Lid', CREAM),
        color('ink', 'Name color', RED),
    ],
    look={'tilt': 40, 'turn': 24},
)
def poop_bag_dispenser(p):
    t = p.roll + 2
    core = rect(66, t, 5)
    knobs = both(union(move(circle(t * 0.36), 38, t * 0.3), move(circle(t * 0.36), 38, -t * 0.3)))
    bone = soften(union(offset(core, 2.4), knobs), 0, 7)
    # The rim of the lid clicks into the case, so that the lid doesn't drop off during a walk.
    snap = lambda by: inter(offset(core, by), rect(34, 999))
    case = cake(
        [
            (bone, 0, t + 3, 'Bone', {'foot': 1.4}),
            (core, 2.4, t + 9, None),
            (snap(0.4), t - 0.6, t + 1.4, None),
            (move(rect(38, 16), 0, -t / 2 - 3), t * 0.45, t * 0.45 + 3.4, None),
        ],
        {'Bone': p.case},
    )
    plug = offset(core, -0.25)
    name = text(p.name, 13, 'luckiest-guy', fit=(50, 16))
    lid = cake(
        [
            (bone, 0, 3, 'Lid'),
            *sunk(mirror(offset(name, 0.1)), 'Name'),
            *sunk(mirror(both(move(shape('paw', 10), 36 + 1, 0))), 'Name'),
            (diff(plug, offset(plug, -1.8)), 3, 8, 'Lid'),
            (diff(snap(0), offset(plug, -1.8)), 4.8, 6.4, 'Lid'),
            (diff(snap(0.25), offset(plug, -1.8)), 5.1, 6.1, 'Lid'),
        ],
        {'Lid': p.lid, 'Name': p.ink},
    )
    ear = cake(
        [(diff(move(circle(7), 0, t / 2 + 6), move(circle(3.6), 0, t / 2 + 7)), 0, 5, 'Bone', {'top': 1})],
        {'Bone': p.case},
    )
    closed = case + ear + moved(turned(lid, 'y', 180), 0, 0, t + 6)
    bag = [
        tube(
            'Bag',
            '#9fc6a0',
            curve(
                [
                    (0, -t / 2, t * 0.45 + 1.6),
                    (0, -t / 2 - 14, t * 0.45),
                    (0, -t / 2 - 26, 4),
                    (0, -t / 2 - 44, 1),
                ]
            ),
            1,
            8,
            section=rect(40, 1),
        )
    ]
    clip = props.key_ring(0, t / 2 + 14, 3, 9)
    return case + ear + moved(lid, 0, -2 * t - 8), closed + bag + clip


@part(
    id='screw_cap_poop_bag_holder',
    name='Screw-cap bag holder',
    cat='petgear',
    sub='Feeding and walking',
    blurb="A capsule with a real thread: the roll can't fall out in the middle of the park.",
    note='For usual rolls. Hang it on the leash with a split ring or a carabiner.',
    settings=[
        number('roll', 'Roll thickness', 36, 28, 46, 1, 'mm'),
        number('long', 'Roll length', 62, 50, 80, 1, 'mm'),
        select('sign', 'Picture', 'paw', {'paw': 'Paw', 'bone': 'Bone', 'heart': 'Heart'}),
        color('case', 'Capsule', MUSTARD),
        color('cap', 'Cap and picture', NIGHT),
    ],
    look={'tilt': 18, 'turn': 24},
)
def screw_cap_poop_bag_holder(p):
    r = p.roll / 2 + 1.5
    high = p.long + 5
    out = lid_radius(r)
    jar = screw_jar('Capsule', p.case, r, high)
    art = stick(
        cake([(shape(p.sign, out * 0.95), 0, 1.4, 'Picture', {'top': 0.5})], {'Picture': p.cap}),
        out,
        high * 0.42,
        -90,
    )
    lid = opened(r, p.cap)
    ear = diff(
        union(move(circle(8), 8, 0), polygon([(0, -17), (13.6, -5.7), (8, 8), (0, 8)])), move(circle(4), 9, 0)
    )
    ear = stand(cake([(ear, 0, 5, 'Capsule', {'top': 1})], {'Capsule': p.case}), out - 1.6, 2.5, high * 0.45)
    closed = moved(turned([lid], 'x', 180), 0, 0, high + 2.4)
    bag = [
        tube(
            'Bag',
            '#9fc6a0',
            curve([(0, 0, high - 6), (0, 0, high + 12), (3, -6, high + 24), (8, -12, high + 30)]),
            [0.6, 1, 1.3, 1.6],
            10,
            section=soften(union(rect(11, 3), move(rect(7, 3), 3, 3)), 0.2, 0.6),
        )
    ]
    loop = [b.turned('x', 90).moved(out + 15, 0, high * 0.45 - 8) for b in props.key_ring(8, 0, 0, 8)]
    return [jar, *art, lid.moved(2 * out + 18), *ear], [jar, *art, *closed, *ear, *bag, *loop]


def opened(r, tint):
    """The lid of `screw_jar` with a hole in its middle. The bags come out through the hole."""
    root, out, high = r + 2 + DEEP + THREAD_PLAY, lid_radius(r), 13.2
    profile = [
        (8, 0),
        (out - 1.2, 0),
        (out, 1.2),
        (out, high),
        (root, high),
        (root, high - 0.4),
        (root, 3),
        (root, 2.4),
        (8, 2.4),
    ]
    weight = (0, 0, 1, 1, 0, 1, 1, 0, 0)

    def form(a, q, z):
        return np.where(q < root + 0.1, q - thread(a, z, 3, high - 0.4), q - 0.35 * (1 + np.cos(a * 30)))

    return lathe('Cap', tint, [(*q, w) for q, w in zip(profile, weight)], 120, form, 0.5)


@part(
    id='ball_thrower',
    name='Ball thrower',
    cat='petgear',
    sub='Feeding and walking',
    blurb='Scoops the ball out of the mud and throws it twice as far, without wet fingers.',
    note='PETG with four walls: it has to flex a little. For tennis balls; small dogs have smaller ones.',
    settings=[
        select('ball', 'Ball', 'tennis', {'tennis': 'Tennis ball 66 mm', 'small': 'Small ball 50 mm'}),
        number('long', 'Length', 235, 180, 240, 5, 'mm'),
        words('name', 'Name', 'Fetch!', 10),
        color('arm', 'Thrower', RED),
        color('ink', 'Name color', CREAM),
    ],
    look={'tilt': 34, 'turn': 34},
)
def ball_thrower(p):
    r = (67 if p.ball == 'tennis' else 51) / 2
    cup = r + 3.2
    x = p.long / 2 - cup
    centre = (x, 0, r + 2.4)
    # The cup for the ball is open at the top and to the front. Its rim reaches slightly past the middle of
    # the ball, so that the ball clicks in.
    away = lambda q: r * 1.3 + 2.4 - q[:, 2] - 0.35 * (q[:, 0] - x)
    shell = f.cut(f.ball(centre, cup), f.ball(centre, r), away, soft=0.6)
    scoop = f.skin(
        'Thrower', p.arm, f.above(shell), (x - cup - 2, -cup - 2, 0), (x + cup + 2, cup + 2, 2 * cup), 1
    )
    arm = stroke([(-p.long / 2 + 14, 0), (-p.long / 2 + 80, 0), (x - r * 0.55, 0)], [28, 25, 20])
    name = text(p.name, 13, 'luckiest-guy', fit=(min(84, x + p.long / 2 - r - 40), 15))
    # The arm ends where the ball begins. It is lower than the middle of the ball, so the ball is narrower
    # there.
    free = np.sqrt(r**2 - (centre[2] - 9) ** 2)
    foot = cake(
        [
            (diff(arm, move(circle(free), x)), 0, 9, 'Thrower', {'top': 1.6, 'foot': 0.8}),
            (move(circle(r * 0.42), x), 0, 2.2, 'Thrower'),
            (move(name, -p.long / 2 + 24 + 44), 9, 10.2, 'Name'),
            (move(circle(4), -p.long / 2 + 13), -1, 20, None),
        ],
        {'Thrower': p.arm, 'Name': p.ink},
    )
    seam = np.linspace(0, 2 * np.pi, 90)[:-1]
    line = np.column_stack(
        [
            np.cos(seam) + 0.44 * np.cos(3 * seam),
            np.sin(seam) - 0.44 * np.sin(3 * seam),
            1.33 * np.sin(2 * seam),
        ]
    )
    line = line / np.linalg.norm(line, axis=1)[:, None] * r
    tennis = [
        ball('Ball', '#cfe04a', centre, r - 0.3, 64),
        tube('Seam', '#fbfaf0', line + centre, 1, 8, closed=True),
    ]
    # A cone below the cup supports it while it prints.
    c, R = centre[2], cup
    bed = [((r + 1.6) * np.sin(t), c - (r + 1.6) * np.cos(t)) for t in np.linspace(np.pi / 4, 0, 10)]
    cone = lathe(
        'Thrower',
        p.arm,
        [(0, 0), (1.414 * R - c, 0), (0.707 * R, c - 0.707 * R), *bed[:-1], (0, bed[-1][1])],
        64,
    ).moved(x)
    return [scoop, cone, *foot], [scoop, cone, *foot, *tennis]


@part(
    id='slow_feeder_maze_insert',
    name='Slow feeder maze',
    cat='petgear',
    sub='Feeding and walking',
    blurb='Goes into the bowl you have and turns ten seconds of gulping into ten minutes of licking.',
    note='Print solid in PETG and check it for bite marks. Wash by hand, dry well.',
    settings=[
        number('wide', 'Bowl floor', 150, 90, 220, 5, 'mm'),
        number('high', 'Maze height', 24, 14, 40, 1, 'mm'),
        select('kind', 'Pattern', 'paw', {'paw': 'Paw', 'rings': 'Broken rings', 'waves': 'Waves'}),
        color('base', 'Insert', TEAL),
        color('maze', 'Maze', CREAM),
    ],
    look={'tilt': 46, 'turn': 12},
)
def slow_feeder_maze_insert(p):
    r = p.wide / 2
    rim = diff(circle(r, 120), circle(r - 4, 120))

    def broken(q, wide, gaps, start):
        band = diff(circle(q + wide / 2), circle(max(0.5, q - wide / 2)))
        cuts = union(*[spin(move(rect(2 * q, 17), q), start + 360 * i / gaps) for i in range(gaps)])
        return soften(diff(band, cuts), min(2, wide / 2 - 0.3), 0)

    if p.kind == 'paw':
        maze = union(soften(shape('paw', r * 0.9), 0, 0), broken(r * 0.72, 7, 5, 20))
    elif p.kind == 'rings':
        maze = union(circle(r * 0.12), broken(r * 0.36, 7, 3, 0), broken(r * 0.68, 7, 5, 30))
    else:
        maze = inter(
            union(
                *[
                    stroke(
                        [
                            (x, y + 6 * np.sin(x / 11 + k * 2))
                            for x in np.linspace(-r, r, 50)
                            if abs(x - (k % 2 * 2 - 1) * r * 0.3) > 9 or True
                        ],
                        7,
                    )
                    for k, y in enumerate(np.linspace(-r * 0.62, r * 0.62, 4))
                ]
            ),
            circle(r - 12),
        )
        maze = soften(
            diff(
                maze,
                union(
                    *[
                        move(rect(16, 16), (k % 2 * 2 - 1) * r * 0.3, y)
                        for k, y in enumerate(np.linspace(-r * 0.62, r * 0.62, 4))
                    ]
                ),
            ),
            2,
            0,
        )
    out = cake(
        [
            (circle(r, 120), 0, 3, 'Insert', {'foot': 0.5}),
            (rim, 3, p.high * 0.7, 'Insert', {'top': 1.4}),
            (maze, 3, p.high, 'Maze', {'top': 2}),
        ],
        {'Insert': p.base, 'Maze': p.maze},
    )
    free = diff(circle(r - 9), offset(maze, 4.4))
    food = (
        [ball('Food', '#a5673f', (x, y, 5), (4, 4, 2.8), 10) for x, y in scatter(free, 10.4, 3)]
        if free
        else []
    )
    return out, out + food


@part(
    id='spinning_treat_puzzle',
    name='Spinning treat puzzle',
    cat='petgear',
    sub='Feeding and walking',
    blurb='Treats hide in eight little rooms. Only who turns the flower with nose or paw gets at them.',
    note='Glue the round cap onto the post, so that the flower still turns. Stay beside your dog while it plays. Print solid in PETG.',
    settings=[
        number('wide', 'Width', 145, 120, 230, 5, 'mm'),
        number('rooms', 'Rooms', 8, 6, 10, 2),
        number('deep', 'Depth', 18, 12, 30, 1, 'mm'),
        color('base', 'Base', NIGHT),
        color('flower', 'Flower', MUSTARD),
        color('knob', 'Knobs', RED),
    ],
    look={'tilt': 44, 'turn': 14},
)
def spinning_treat_puzzle(p):
    r, n = p.wide / 2, p.rooms
    rooms = union(
        *[
            spin(
                soften(
                    inter(
                        diff(circle(r - 5), circle(r * 0.3)),
                        polygon(
                            [
                                (0, 0),
                                (2 * r * np.cos(np.pi / n), -2 * r * np.sin(np.pi / n)),
                                (2 * r * np.cos(np.pi / n), 2 * r * np.sin(np.pi / n)),
                            ]
                        ),
                    ),
                    0,
                    0,
                ),
                360 * i / n,
            )
            for i in range(n)
        ]
    )
    rooms = soften(diff(rooms, *[spin(move(rect(2 * r, 4), r), 360 * (i + 0.5) / n) for i in range(n)]), 4, 0)
    base = cake(
        [
            (circle(r, 120), 0, p.deep, 'Base', {'top': 1, 'foot': 0.8}),
            (rooms, 3, p.deep + 9, None),
            (circle(8), p.deep, p.deep + 8, 'Base', {'top': 1}),
        ],
        {'Base': p.base},
    )
    # Cover half of the compartments and leave the others open.
    step = 720 / n
    petal = lambda i: spin(
        union(
            move(circle(r * np.sin(np.pi / n) * 0.92), r * 0.66),
            stroke([(0, 0), (r * 0.66, 0)], r * np.sin(np.pi / n) * 1.3),
        ),
        step * i,
    )
    flower = soften(union(circle(r * 0.36), *[petal(i) for i in range(n // 2)]), 0, 5)
    top = cake(
        [
            (flower, 0, 5, 'Flower', {'top': 1.6}),
            (circle(8.5), -1, 9, None),
            *[
                (spin(move(circle(r * 0.09), r * 0.68), step * i), 5, 14, 'Knobs', {'top': 3})
                for i in range(n // 2)
            ],
        ],
        {'Flower': p.flower, 'Knobs': p.knob},
    )
    cap = cake(
        [
            (circle(r * 0.2), 0, 4, 'Knobs'),
            (diff(circle(r * 0.2 if r * 0.2 < 12 else 12), circle(8 + PLAY)), 4, 6.6, 'Knobs'),
        ],
        {'Knobs': p.knob},
    )
    treats = [
        ball('Treat', '#a5673f', (*(np.array((np.cos(a), np.sin(a))) * r * q), 7), (5, 5, 4), 12)
        for i in range(n // 2)
        for a, q in (
            (np.radians(step * (i + 0.5)) - 0.1, 0.62),
            (np.radians(step * (i + 0.5)) + 0.14, 0.78),
            (np.radians(step * (i + 0.5)), 0.46),
        )
    ]
    far = (r * (1.66 + 0.92 * np.sin(np.pi / n)) + 3) / np.sqrt(2)
    return base + moved(top, far, far) + moved(cap, far + r * 0.75, -r * 0.4), base + treats + moved(
        top, 0, 0, p.deep + 0.6
    ) + moved(turned(cap, 'x', 180), 0, 0, p.deep + 12.4)


@part(
    id='cup_pet_food_scoop',
    name='Pet food scoop',
    cat='petgear',
    sub='Feeding and walking',
    blurb='One scoop is one portion. Choose the amount, and it hangs by its own ear.',
    note='Filled level it holds the amount that you chose. For dry food. Wash by hand.',
    settings=[
        select(
            'amount',
            'Amount',
            'half',
            {'quarter': '1/4 cup (59 ml)', 'half': '1/2 cup (118 ml)', 'full': '1 cup (237 ml)'},
        ),
        words('name', 'Name', 'Milo', 8),
        number('grip', 'Handle', 80, 50, 110, 5, 'mm'),
        color('scoop', 'Scoop', GREEN),
        color('ink', 'Name and paw', CREAM),
    ],
    look={'tilt': 30, 'turn': 30},
)
def cup_pet_food_scoop(p):
    ml = {'quarter': 59, 'half': 118, 'full': 237}[p.amount]
    # The scoop is a cone with a radius of 0.85 r to r and a height of 1.5 r. It holds 4.03 r³.
    r = (ml * 1000 / 4.03) ** (1 / 3)
    h = r * 1.5
    t = 2.4
    cup = lathe(
        'Scoop',
        p.scoop,
        [(0, 0), (r * 0.85 + t - 1, 0), (r * 0.85 + t, 1), (r + t, h + t), (r, h + t), (r * 0.85, t), (0, t)],
        96,
    )
    art = stick(
        cake([(shape('paw', r * 0.85), 0, 1.4, 'Name', {'top': 0.5})], {'Name': p.ink}),
        lambda z: r * 0.85 + t + 0.15 * r * z / h,
        h * 0.52,
    )
    # The handle lies on the print bed, so the scoop needs no supports and stands by itself.
    g = p.grip + r
    handle = soften(union(stroke([(r * 0.4, 0), (g, 0)], [26, 19]), move(circle(13), g)), 0, 5)
    name = text(p.name, 12, 'luckiest-guy', fit=(p.grip - 22, 13))
    arm = cake(
        [
            (diff(handle, circle(r * 0.85)), 0, 6, 'Scoop', {'top': 1.6, 'foot': 0.5}),
            (move(name, r + t + p.grip * 0.42), 6, 7.2, 'Name'),
            (move(circle(5), g + 2), -1, 9, None),
        ],
        {'Scoop': p.scoop, 'Name': p.ink},
    )
    return [cup, *art, *arm], [cup, *art, *arm, *kibble(r * 0.93, h - 2, 44)]


@part(
    id='over_door_bell_hanger',
    name='Door bell for dogs',
    cat='petgear',
    sub='Feeding and walking',
    blurb='One nudge with the nose and you know: somebody wants out. Hangs over the door, the bells at nose height.',
    note='Glue the hook behind the sign. Tie on jingle bells of 20 to 30 mm with cords that reach your dog. The door needs 3 mm of air above it.',
    settings=[
        number('door', 'Door thickness', 40, 15, 60, 0.5, 'mm'),
        words('name', 'Text', 'Out please', 14),
        number('wide', 'Sign width', 110, 80, 160, 5, 'mm'),
        color('sign', 'Sign', TEAL),
        color('ink', 'Text color', CREAM),
    ],
    look={'tilt': 10, 'turn': 20, 'wall': True},
    fits='Sign, Door',
)
def over_door_bell_hanger(p):
    w, t, d = p.wide, 4, p.door + 0.6
    house = soften(
        union(rect(w, w * 0.4), polygon([(-w * 0.56, w * 0.18), (0, w * 0.52), (w * 0.56, w * 0.18)])), 2, 1
    )
    word = text(p.name, w * 0.14, 'luckiest-guy', fit=(w * 0.86, w * 0.15))
    paw = move(shape('paw', w * 0.2), 0, w * 0.27)
    holes = union(*[move(circle(2.2), x * w * 0.36, -w * 0.145) for x in (-1, 0, 1)])
    sign = cake(
        [
            (house, 0, t, 'Sign', {'top': 1, 'foot': 0.4}),
            (move(word, 0, w * 0.03), t, t + 1.4, 'Text'),
            (paw, t, t + 1.4, 'Text', {'top': 0.4}),
            (holes, -1, 9, None),
        ],
        {'Sign': p.sign, 'Text': p.ink},
    )
    side = mirror(over_door(d, 36, 42, t))
    hook = cake([(side, 0, 22, 'Sign', {'top': 0.6, 'foot': 0.4})], {'Sign': p.sign})
    up = [b.turned('x', 90).turned('z', -90).moved(11) for b in hook] + stand(sign, 0, -t + 0.6, -w * 0.53)
    for i, x in enumerate((-1, 0, 1)):
        drop = (70, 104, 84)[i]
        z = -w * 0.675
        up += [
            tube('Cord', '#b9784a', [(x * w * 0.36, -t, z), (x * w * 0.36, -t - 2, z - drop)], 1.2, 8),
            ball('Bell', '#d9a93c', (x * w * 0.36, -t - 2, z - drop - 10), 12, 32),
        ]
        up += [ball('Slit', INK, (x * w * 0.36, -t - 13.4, z - drop - 13), (6, 1.3, 1.2), 14)]
    up.append(block('Door', '#efe4cf', w * 1.3, p.door, w * 0.65 + 130, 1, (0, d / 2, -w * 0.65 - 130)))
    return sign + moved(hook, d * 0.5, -w * 0.3 - 8), up
