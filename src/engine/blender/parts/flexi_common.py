"""Settings and notes that all jointed animals share."""

from .settings import number

NOTE = 'Prints in one piece, without supports. Wiggle each joint once to free it. Small parts: not for children under 3.'


def long(usual=75, low=65, high=140, name='Length'):
    return number('long', name, usual, low, high, 5, 'mm')
