"""The ramps inside a dice tower, which make the dice tumble on their way down."""

from .outline import polygon

DIE = 20.0
"""Room that a twenty-sided die needs between two ramps, in mm"""


def ramps(deep, top, gate):
    """Returns the ramps as seen from the side, with the front on the left at x = -deep / 2.

    `top`: where the upper ramp begins; `gate`: upper edge of the opening for the dice. Each ramp is a wedge
    with slopes of 45 degrees above and below, because the free edge of a thin ramp would be printed into the
    air.
    """
    front, back = -deep / 2, deep / 2

    def wedge(wall, tip, z):
        long = abs(tip - wall)
        return polygon([(wall, max(0, z - 2 * long)), (tip, z - long - 0.6), (tip, z - long), (wall, z)])

    long, short = deep * 0.58, deep * 0.25
    out = [wedge(back, back - long, top), polygon([(back, 0), (back, deep * 0.58), (front, 3), (front, 0)])]
    # Add the ramp at the front only if dice still fit between it and the upper one.
    if top - long - (gate + short) > DIE:
        out.append(wedge(front, front + short, gate + 2 * short))
    return out
