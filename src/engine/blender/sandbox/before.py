"""Keeps the scene as it was before a build step, to undo a step that fails and to clean up after one that succeeds."""

import os
import re
import secrets
import shutil
import tempfile

import bpy
from scene import colors, laid, parts, textures

from .names import Kept


class Before:
    def __init__(self, names):
        """`names`: the variables of earlier steps. This dictionary is changed in place."""
        self.names, self.then = names, Kept(names)
        for name in self.then.gone:
            del names[name]
        self.facts = {parts.id_of(o): parts.facts(o) for o in bpy.context.scene.objects if parts.KEY in o}
        # Named like the editor's folders, so that a later start deletes it if the engine crashes.
        self.folder = os.path.join(tempfile.gettempdir(), f'pelmora-edit-{secrets.token_hex(6)}')
        os.mkdir(self.folder, 0o700)
        self.file = os.path.join(self.folder, 'step.blend')
        bpy.ops.wm.save_as_mainfile(filepath=self.file, copy=True, compress=False, check_existing=False)

    def restore(self):
        """Restores the scene and the variables. Returns the names of variables that couldn't be restored."""
        bpy.ops.wm.open_mainfile(filepath=self.file, load_ui=False, use_scripts=False)
        self.names.clear()
        found, lost = self.then.back()
        self.names.update(found)
        return [*self.then.lost, *lost]

    def forget(self):
        shutil.rmtree(self.folder, ignore_errors=True)

    def tidy(self):
        """Removes damaged data. Only our own tools may write a part's facts. Anything else that a step wrote there
        would break the code that reads it, now or in the editor."""
        for mesh in bpy.data.meshes:
            # Faces may refer to corners that don't exist, which would crash the engine sooner or later.
            mesh.validate()
        for o in bpy.context.scene.objects:
            if parts.KEY in o and not self.sound(o):
                del o[parts.KEY]
            if o.data and textures.KEY in o.data:
                listed = o.data[textures.KEY]
                if textures.KEY not in o.data.attributes or not re.fullmatch(
                    '(#[0-9a-f]{6},?)+', str(listed)
                ):
                    del o.data[textures.KEY]

    def sound(self, o):
        try:
            facts = parts.facts(o)
            old = self.facts.get(facts['id'])
            return {**facts, 'name': ''} == {**old, 'name': ''} if old else new(**facts)
        except (ValueError, TypeError, KeyError, AttributeError):
            return False


def new(id, name, kind, n, finish='matte', piece=laid.APART, needs=(), lies=True):
    """True if these can be the facts of a part that a step has made with our tools. Otherwise, the step has written
    them itself."""
    return (
        bool(re.fullmatch('[0-9a-f]{10}', id))
        and name == str(name)[:60]
        and kind == 'mesh'
        and n == int(n)
        and finish in colors.FINISHES
        and piece in (True, laid.APART)
        and lies is True
        and set(needs) <= {'solid_infill', 'vase_mode'}
    )
