# Plan: I'll keep everything as it is and make it a fifth larger.
# Step: Everything a fifth larger
for part in {parts}:
    put(part, [body.scaled(1.2) for body in take(part)])
# Look: iso
# Finish: The same model, now {size} mm.
