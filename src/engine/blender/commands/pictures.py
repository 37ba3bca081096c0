from commands import command
from scene import parts
from scene.look import Studio
from wire import Refused


def _shown():
    shown = parts.solid()
    if not shown:
        raise Refused('Nothing to look at yet.')
    return shown


@command('preview')
def preview(path, view='iso', size=768, samples=8, seconds=45):
    with Studio(_shown(), floor=view != 'below') as studio:
        studio.aim(view, size, size)
        studio.shoot(path, samples, seconds)
        return {'edges': studio.edges()} if view not in ('iso', 'below') else None


PHOTOS = {
    # Camera angles in degrees (around, up): first for things that stand, then for flat ones, which show nothing from
    # the side.
    'hero': ('hero', 'hero'),
    'front': ((0, 8), (0, 68)),
    'side': ((-58, 14), (-42, 34)),
}


@command('photo')
def photo(path, look='studio', view='hero', size=1024, samples=48):
    with Studio(_shown(), look) as studio:
        studio.aim(PHOTOS.get(view, PHOTOS['hero'])[studio.flat], size, size)
        studio.shoot(path, samples, 170)
