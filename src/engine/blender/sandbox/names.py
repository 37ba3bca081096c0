"""Makes the variables of earlier steps safe to use in the next one.

Blender's objects move in memory whenever a scene is loaded, and are deleted together with what they belong to. A
variable is kept only if its object is found again in the present scene. Touching any other object would crash the
engine.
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
    """The value can't be found again after the scene was reloaded."""


class Gone(Lost):
    """The value no longer exists."""


class Place:
    """Where one of Blender's objects is: a path from bpy.data."""

    def __init__(self, *path):
        self.path = path

    def find(self):
        here = bpy.data
        for step in self.path:
            here = getattr(here, step[1:]) if isinstance(step, str) and step[:1] == '.' else here[step]
        return here


def alive():
    """Every Blender object that a variable may refer to, by its memory address. A deleted object can't be asked
    whether it still exists, because that would crash the engine."""
    out = {}

    def add(value, *path):
        out[value.as_pointer(), type(value)] = Place(*path)

    for kind in KINDS:
        for i, item in enumerate(getattr(bpy.data, kind)):
            at = ('.' + kind, i) if item.name[:1] == '.' else ('.' + kind, item.name)
            add(item, *at)
            for field in ('modifiers', 'splines', 'elements'):
                for k, part in enumerate(getattr(item, field, None) or ()):
                    add(part, *at, '.' + field, k)
            tree = getattr(item, 'node_tree', None)
            if tree:
                add(tree, *at, '.node_tree')
                for k, node in enumerate(tree.nodes):
                    add(node, *at, '.node_tree', '.nodes', k)
    return out


class Kept:
    """A copy of the variables, to go back to. `lost` lists those that couldn't be copied. Those also in `gone` refer
    to nothing any more, and have to be deleted even if the next step succeeds."""

    scene = None
    """The scene after the last step. If it no longer exists, another model has been opened since."""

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
        """A copy of `value` that has a Place instead of each Blender object."""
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
                # This vector or matrix gives access to an object's own numbers.
                raise Lost
            return value.copy()
        if isinstance(value, np.ndarray):
            if value.dtype == object:
                raise Lost
            out = value.copy()
        elif type(value) in (list, dict):
            # Remember the copy before filling it, because a list may contain itself.
            out = type(value)()
            self.copies[id(value)] = out, value
            if type(value) is list:
                out += [self.copy(item) for item in value]
            else:
                out.update({self.copy(k): self.copy(v) for k, v in value.items()})
        elif type(value) in (tuple, set, frozenset):
            out = type(value)([self.copy(item) for item in value])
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
        """For values that can't be copied, such as functions. Returns the value itself if it contains no Blender
        objects, else raises Lost."""
        self.copies[id(value)] = value, value
        if any(has_place(self.copy(item)) for item in inside):
            raise Lost
        return value

    def back(self):
        """Returns the variables for the reloaded scene, and the names of those that weren't found again."""
        Kept.scene = bpy.context.scene
        out, lost, done = {}, [], {}
        for name, value in self.values.items():
            try:
                out[name] = restored(value, done)
            except (KeyError, IndexError, AttributeError):
                lost.append(name)
        return out, lost


def has_place(value, seen=()):
    if isinstance(value, Place):
        return True
    if type(value) in (list, tuple, set, frozenset, dict) and id(value) not in seen:
        inside = [*value, *value.values()] if type(value) is dict else value
        return any(has_place(item, (*seen, id(value))) for item in inside)
    return False


def restored(value, done):
    if isinstance(value, Place):
        return value.find()
    if id(value) in done:
        return done[id(value)]
    out = value
    if type(value) is list:
        done[id(value)] = value
        value[:] = [restored(item, done) for item in value]
    elif type(value) is dict:
        done[id(value)] = value
        rows = [(restored(k, done), restored(v, done)) for k, v in value.items()]
        value.clear()
        value.update(rows)
    elif type(value) in (tuple, set, frozenset):
        out = done[id(value)] = type(value)([restored(item, done) for item in value])
    return out
