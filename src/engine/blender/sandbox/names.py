"""What the steps before have named, safe to use in the next one.

The engine's own things move in its memory whenever a scene is loaded, and go with what they belong to. Only what is
found again in the scene as it is now may be kept: touching anything else would end the engine.
"""

import types

import bpy
import mathutils
import numpy as np
from kit.body import Body

KINDS = ('objects', 'meshes', 'materials', 'curves', 'metaballs', 'collections')
PLAIN = (
    type(None),
    bool,
    int,
    float,
    complex,
    str,
    bytes,
    range,
    slice,
    np.generic,
    types.BuiltinFunctionType,
    type,
    np.ufunc,
)
MATHS = (mathutils.Vector, mathutils.Matrix, mathutils.Euler, mathutils.Quaternion, mathutils.Color)


class Lost(Exception):
    """Can't be found again once the scene is loaded anew."""


class Gone(Lost):
    """Isn't there anymore."""


class Place:
    """Where something of the engine's is: a path from bpy.data."""

    def __init__(self, *path):
        self.path = path

    def find(self):
        here = bpy.data
        for step in self.path:
            here = getattr(here, step[1:]) if isinstance(step, str) and step[:1] == '.' else here[step]
        return here


def alive():
    """All that a name may stand for, by its address: asking a thing that is gone where it belongs would be too late."""
    out = {}

    def add(value, *path):
        out[value.as_pointer(), type(value)] = Place(*path)

    for kind in KINDS:
        for i, one in enumerate(getattr(bpy.data, kind)):
            at = ('.' + kind, i) if one.name[:1] == '.' else ('.' + kind, one.name)
            add(one, *at)
            for field in ('modifiers', 'splines', 'elements'):
                for k, part in enumerate(getattr(one, field, None) or ()):
                    add(part, *at, '.' + field, k)
            tree = getattr(one, 'node_tree', None)
            if tree:
                add(tree, *at, '.node_tree')
                for k, node in enumerate(tree.nodes):
                    add(node, *at, '.node_tree', '.nodes', k)
    return out


class Kept:
    """A copy of the names, to go back to. `lost` are those that can't be kept; of them those in `gone` stand for
    nothing anymore, even if the next step succeeds."""

    scene = None
    """The last step's, which tells whether another model was opened since"""

    def __init__(self, names):
        self.live, self.copies, self.values, self.lost, self.gone = alive(), {}, {}, [], []
        try:
            anew = not (Kept.scene and Kept.scene.name)
        except ReferenceError:
            anew = True
        Kept.scene = bpy.context.scene
        for name, value in names.items():
            if name[:1] == '_' or isinstance(value, types.SimpleNamespace) or name == 'print':
                continue
            try:
                self.values[name] = self.copy(value)
            except (Lost, ReferenceError, RecursionError) as why:
                self.lost.append(name)
                if anew or not isinstance(why, Lost) or isinstance(why, Gone):
                    self.gone.append(name)

    def copy(self, value):
        """`value` with the engine's things as places."""
        if isinstance(value, PLAIN) and not isinstance(
            getattr(value, '__self__', None), bpy.types.bpy_struct
        ):
            return value
        if id(value) in self.copies:
            return self.copies[id(value)][0]
        if isinstance(value, bpy.types.bpy_struct):
            place = self.live.get((value.as_pointer(), type(value)))
            if not place:
                raise Gone
            return place
        if isinstance(value, MATHS):
            if value.owner is not None or value.is_wrapped:
                # It looks into an object's own numbers.
                raise Lost
            return value.copy()
        if isinstance(value, np.ndarray):
            if value.dtype == object:
                raise Lost
            out = value.copy()
        elif type(value) in (list, dict):
            # Known before it is filled: it may hold itself.
            out = type(value)()
            self.copies[id(value)] = out, value
            if type(value) is list:
                out += [self.copy(one) for one in value]
            else:
                out.update({self.copy(k): self.copy(v) for k, v in value.items()})
        elif type(value) in (tuple, set, frozenset):
            out = type(value)([self.copy(one) for one in value])
        elif isinstance(value, types.FunctionType):
            out = self.whole(
                value,
                [cell.cell_contents for cell in value.__closure__ or ()],
                value.__defaults__,
                value.__kwdefaults__,
            )
        elif isinstance(value, Body):
            out = self.whole(value, *vars(value).values())
        else:
            raise Lost
        self.copies[id(value)] = out, value
        return out

    def whole(self, value, *inside):
        """A thing that can't be taken apart stays as it is, if nothing in it is the engine's."""
        self.copies[id(value)] = value, value
        if any(has_place(self.copy(one)) for one in inside):
            raise Lost
        return value

    def back(self):
        """The names for the scene as it is after it was loaded again; and what got lost over it."""
        Kept.scene = bpy.context.scene
        out, lost, done = {}, [], {}
        for name, value in self.values.items():
            try:
                out[name] = found(value, done)
            except (KeyError, IndexError, AttributeError):
                lost.append(name)
        return out, lost


def has_place(value, seen=()):
    if isinstance(value, Place):
        return True
    if type(value) in (list, tuple, set, frozenset, dict) and id(value) not in seen:
        inside = [*value, *value.values()] if type(value) is dict else value
        return any(has_place(one, (*seen, id(value))) for one in inside)
    return False


def found(value, done):
    if isinstance(value, Place):
        return value.find()
    if id(value) in done:
        return done[id(value)]
    out = value
    if type(value) is list:
        done[id(value)] = value
        value[:] = [found(one, done) for one in value]
    elif type(value) is dict:
        done[id(value)] = value
        rows = [(found(k, done), found(v, done)) for k, v in value.items()]
        value.clear()
        value.update(rows)
    elif type(value) in (tuple, set, frozenset):
        out = done[id(value)] = type(value)([found(one, done) for one in value])
    return out
