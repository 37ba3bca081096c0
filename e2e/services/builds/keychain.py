# Plan: I'll make a soft plate that follows the name, the name in raised letters, a paw beside it and a hole for the ring.
# Step: Plate in the shape of the name
import numpy as np
letters = text('{name}', 14, 'pacifico')
# Step: Plate in the shape of the name
letters = text('{name}', 14, 'pacifico')
wide = size(letters)[0]
paw = move(drawn('paw', 17), wide / 2 + 12, 0)
eye = (-wide / 2 - 7, 0)
plate = soften(filled(union(offset(union(letters, paw), 3.5), move(circle(5.5), *eye))), 0, 4)
hole = (move(circle(2.6), *eye), 0, 6, None)
put('Keychain', cake([(plate, 0, 3, 'Plate', {'top': 0.8, 'foot': 0.4}), hole], {'Plate': '#efe3cc'}))
# Look: top
# Step: Raised letters and a little paw
layers = [(plate, 0, 3, 'Plate', {'top': 0.8, 'foot': 0.4}), (letters, 3, 4.4, 'Name'), (paw, 3, 4.4, 'Paw'), hole]
put('Keychain', on_plate(cake(layers, {'Plate': '#efe3cc', 'Name': '#2a6f73', 'Paw': '#c4553b'})))
# Finish: A keychain for {name} with a paw, {size} mm.
# - One solid piece: a plate 3 mm thick, with the name and the paw raised by 1.4 mm.
# - Prints flat without supports in about 35 minutes. Change the color at 3 mm for the letters.
