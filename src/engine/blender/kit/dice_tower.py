"""What tumbles dice on their way down a tower, as every dice tower has it."""

from .outline import polygon

DIE = 20.0
"""So much room a twenty-sided die needs between two ramps."""


def ramps(deep, top, gate):
    """Ramps seen from the side, the front on the left at -deep / 2; `top` of the upper one, `gate`: its upper edge.

    Wedges, 45 degrees above and below: the free edge of a thin ramp would be printed into the air.
    """
    front, back = -deep / 2, deep / 2

    def wedge(wall, tip, z):
        long = abs(tip - wall)
        return polygon([(wall, max(0, z - 2 * long)), (tip, z - long - 0.6), (tip, z - long), (wall, z)])

    long, short = deep * 0.58, deep * 0.25
    out = [wedge(back, back - long, top), polygon([(back, 0), (back, deep * 0.58), (front, 3), (front, 0)])]
    # The front one has its place between the gate and the upper one, if dice still get past.
    if top - long - (gate + short) > DIE:
        out.append(wedge(front, front + short, gate + 2 * short))
    return out
