"""Operations on starter figures. The work itself is done in figure/."""

from edit import op
from edit.whole import settle
from scene import flat_paint, footing, parts
from wire import Refused


def unedited(part, feature):
    if parts.facts(part).get('edited'):
        raise Refused(
            f"This figure was reworked by hand, so its {feature} can't change anymore. Undo that work first."
        )
    return part


@op('pose')
def pose(id, pose, hands=None, sliders=None):
    from figure import api
    from figure.pose import hindered

    part = parts.find(id)
    api.pose(part, pose, hands, sliders)
    if hindered(pose, parts.facts(part)['figure']['held']):
        return {
            'notes': ['An arm that holds something stays up. Take it out of the hand for the whole pose.']
        }


@op('skin')
def skin(id, color):
    from figure import api

    api.skin(parts.find(id), color)


@op('shape')
def shape(id, sliders):
    from figure import api

    api.shape(unedited(parts.find(id), 'shape'), sliders)


@op('expression')
def expression(id, face, strength=None):
    from figure import api

    api.express(unedited(parts.find(id), 'face'), face, strength)


@op('dress')
def dress(id, outfit, colors=()):
    from figure import api

    api.dress(parts.find(id), outfit, colors)
    return {'select': [id]}


@op('minify')
def minify(id, height, base, resin=False, instead=False):
    from figure import api

    figure = parts.find(id)
    mini = api.minify(figure, height, base, resin)
    if instead:
        dressed = parts.dressed([id])
        footing.put([mini], footing.spot(dressed))
        if not footing.rests(footing.joined([mini]), [*dressed, mini]):
            parts.drop([mini])
        parts.stow(dressed, mini)
    return {'select': [parts.id_of(mini)]}


@op('motion_rig')
def motion_rig(id, joints=None):
    from figure import api

    part = parts.find(id)
    flat_paint.flatten([part])
    settle(part, parts.shape(part, True), parts.palette(part), forget=True)
    api.adopt(part, joints)
    return {'select': [id], 'info': {'joints': parts.facts(parts.find(id))['figure'].get('joints')}}
