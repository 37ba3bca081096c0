# Plan: I'll build a rounded base, a ribbed cup for pens, a little fox that leans against it, and leaves around the foot.
# Step: Rounded base
base = soften(union(move(circle(37), -12, 6), move(circle(30), 26, -6)), 0, 30)
put('Base', slab('Base', '#a9784c', base, 0, 6, top=2, foot=0.5), finish='wood')
# Step: Ribbed cup for the pens
cup_ = lathe('Cup', '#52796f', cup([(27, 0), (30, 45), (33, 92)], 2.6), 144, ribs(24, 1.1, 0.35))
put('Cup', cup_.moved(-12, 6, 5.6))
# Look: iso
# Step: A fox beside it
put('Fox', [part.turned('z', 12).moved(30, -8, 5.7) for part in figure('fox', 62)])
# Step: Leaves around the foot
leaf = [(drawn('leaf', 17), 0, 1.6, 'Leaf', {'top': 0.5})]
leaves = cake(leaf, {'Leaf': '#84a98c'})
spots = [(-30, -22, 70), (-16, -27, 100), (2, -27, 130), (12, 20, -20)]
put('Leaves', [b.turned('z', turn).moved(x, y, 5.8) for x, y, turn in spots for b in leaves])
# Look: front
# Finish: A pen holder with a fox, {size} mm.
# - A cup for about 20 pens, 64 mm wide, on a rounded base with a few leaves.
# - Prints standing, without supports. The cup and the fox also print well by themselves.
