"""Closes the owner's files to the engine. PLM_FILES lists the folders that it may still use: `write`, and on Linux
also `read`. Windows limits only writing."""

import ctypes
import json
import os
import struct
import sys
from contextlib import suppress


def close_files():
    rooms = json.loads(os.environ.get('PLM_FILES') or 'null')
    if rooms and sys.platform == 'linux':
        landlock(rooms)
    elif rooms and sys.platform == 'win32':
        lower(rooms['write'])


MAKE_RULES, ADD_RULE, OBEY = 444, 445, 446
"""Landlock's system calls. They have the same numbers on every processor."""
NO_NEW_RIGHTS = 38
ALL_THREADS = 8
WRITE, READ, LIST, TRUNCATE = 1 << 1, 1 << 2, 1 << 3, 1 << 14
ALL = 0x7FFE
"""All rights that Landlock controls, except starting programs, which contain.py forbids."""
LINKS_AND_PIPES = 1 << 6 | 1 << 9 | 1 << 10 | 1 << 11 | 1 << 12
"""Rights to create links, pipes and devices, which the engine never gets. Pelmora itself could follow such a link
out of the folder, or read from a pipe without end."""
SINCE = {2: 1 << 13, 3: TRUNCATE}
"""Rights that older kernels don't know, by the version of Landlock that added them."""
SYSTEM = ('/usr', '/lib', '/lib32', '/lib64', '/etc', '/nix', '/gnu', '/snap', '/sys')
DEVICES = ('/dev/null', '/dev/zero', '/dev/random', '/dev/urandom', '/dev/dri')


def program():
    """Everything that the running engine consists of. It is looked up here, because the script that started the
    engine may lie elsewhere."""
    import bpy

    with open('/proc/self/maps') as file:
        mapped = {line.split(None, 5)[5].strip() for line in file if '/' in line}
    # Libraries load others from their own folder.
    libraries = {os.path.dirname(path) for path in mapped if '.so' in os.path.basename(path)}
    resources = {bpy.utils.resource_path(kind) for kind in ('LOCAL', 'SYSTEM')}
    # Some entries are links to other places, which have to be allowed as well.
    inside = {entry.path for folder in resources if os.path.isdir(folder) for entry in os.scandir(folder)}
    return mapped | libraries | resources | inside | set(sys.path)


def proc_files():
    """The files in /proc, but not the folders of other processes: those would show their keys and tokens."""
    return [entry.path for entry in os.scandir('/proc') if not entry.name.isdecimal()]


def landlock(rooms):
    libc = ctypes.CDLL(None, use_errno=True)

    def call(*values):
        answer = libc.syscall(*[ctypes.c_long(v) if isinstance(v, int) else v for v in values])
        if answer < 0:
            raise OSError(ctypes.get_errno(), 'the files stay open')
        return answer

    version = call(MAKE_RULES, None, 0, 1)
    known = ALL & ~sum(right for since, right in SINCE.items() if version < since)
    rules = call(MAKE_RULES, struct.pack('Q', known), 8, 0)

    def allow(path, rights):
        try:
            place = os.open(path, os.O_PATH)
        except OSError:
            return
        if not os.path.isdir(path):
            rights &= WRITE | READ | TRUNCATE
        call(ADD_RULE, rules, 1, struct.pack('=Qi', rights & known, place), 0)
        os.close(place)

    photos = os.environ.get('PLM_LIB_PHOTOS', '')
    for path in (*SYSTEM, *proc_files(), *program(), *rooms['read'], photos):
        allow(path, READ | LIST)
    for path in (*DEVICES, *rooms['write']):
        allow(path, ALL & ~LINKS_AND_PIPES)
    libc.prctl(NO_NEW_RIGHTS, 1, 0, 0, 0)
    call(OBEY, rules, ALL_THREADS if version >= 8 else 0)
    os.close(rules)
    if version < 8:
        # Before version 8 the rules don't apply to threads that already run. So the engine restarts itself, and the
        # rules stay.
        import bpy

        # Delete Blender's temporary folder, which is still empty. If Blender couldn't create one, `tempdir` is the
        # folder that all programs share; rmdir fails on it.
        with suppress(OSError):
            os.rmdir(bpy.app.tempdir)
        del os.environ['PLM_FILES']
        with open('/proc/self/cmdline', 'rb') as file:
            os.execv(os.readlink('/proc/self/exe'), file.read().split(b'\0')[:-1])


LOW = 'S-1-16-4096'
LABEL = 'S:(ML;OICI;NW;;;LW)'
MAY_CHANGE, MAY_ALL = 0x88, 0x2000000
INTEGRITY = 25
IMPERSONATE = 2


class Level(ctypes.Structure):
    _fields_ = [('sid', ctypes.c_void_p), ('attributes', ctypes.c_uint32)]


def lower(folders):
    """Windows lets a program of low integrity write only to folders with a matching label. This labels the folders
    and lowers the engine's integrity. Reading isn't limited."""
    kernel = ctypes.WinDLL('kernel32', use_last_error=True)
    rights = ctypes.WinDLL('advapi32', use_last_error=True)
    pointer, number = ctypes.c_void_p, ctypes.c_uint32
    kernel.GetCurrentProcess.restype = pointer
    rights.ConvertStringSecurityDescriptorToSecurityDescriptorW.argtypes = [
        ctypes.c_wchar_p, number, pointer, pointer,
    ]  # fmt: skip
    rights.GetSecurityDescriptorSacl.argtypes = [pointer] * 4
    rights.SetNamedSecurityInfoW.argtypes = [ctypes.c_wchar_p, ctypes.c_int, number, *[pointer] * 4]
    rights.ConvertStringSidToSidW.argtypes = [ctypes.c_wchar_p, pointer]
    rights.OpenProcessToken.argtypes = [pointer, number, pointer]
    rights.DuplicateTokenEx.argtypes = [pointer, number, pointer, ctypes.c_int, ctypes.c_int, pointer]
    rights.SetThreadToken.argtypes = [pointer, pointer]
    rights.SetTokenInformation.argtypes = [pointer, ctypes.c_int, pointer, number]

    def checked(answer):
        if not answer:
            raise ctypes.WinError(ctypes.get_last_error())

    sid, mine, trial = pointer(), pointer(), pointer()
    label, acl, there, usual = pointer(), pointer(), ctypes.c_int(), ctypes.c_int()
    checked(rights.ConvertStringSecurityDescriptorToSecurityDescriptorW(LABEL, 1, ctypes.byref(label), None))
    checked(rights.GetSecurityDescriptorSacl(label, *map(ctypes.byref, (there, acl, usual))))
    for folder in folders:
        why = rights.SetNamedSecurityInfoW(folder, 1, 0x10, None, None, None, acl)
        if why:
            raise ctypes.WinError(why)

    checked(rights.ConvertStringSidToSidW(LOW, ctypes.byref(sid)))
    low = Level(sid.value, 0x20)

    def level(token):
        checked(rights.SetTokenInformation(token, INTEGRITY, ctypes.byref(low), ctypes.sizeof(low)))

    checked(rights.OpenProcessToken(kernel.GetCurrentProcess(), MAY_CHANGE | IMPERSONATE, ctypes.byref(mine)))
    checked(rights.DuplicateTokenEx(mine, MAY_ALL, None, IMPERSONATE, IMPERSONATE, ctypes.byref(trial)))
    level(trial)
    # Lowering can't be undone. So first try on this thread whether the engine could still write to its folders.
    checked(rights.SetThreadToken(None, trial))
    try:
        for folder in folders:
            path = os.path.join(folder, f'{os.getpid()}.tmp')
            with open(path, 'x'):
                pass
            os.remove(path)
    finally:
        checked(rights.SetThreadToken(None, None))
    level(mine)
