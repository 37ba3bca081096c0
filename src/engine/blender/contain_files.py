"""Closes the owner's files to the engine. PLM_FILES names the folders that it may write in and what else it may
read."""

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
"""The same number on every machine"""
NO_NEW_RIGHTS = 38
ALL_THREADS = 8
WRITE, READ, LIST, TRUNCATE = 1 << 1, 1 << 2, 1 << 3, 1 << 14
ALL = 0x7FFE
"""Everything but starting programs, which the other filter forbids"""
LINKS_AND_PIPES = 1 << 6 | 1 << 9 | 1 << 10 | 1 << 11 | 1 << 12
"""Nobody may make them, nor devices: Pelmora itself would follow one out of the folder, or read from it without end."""
SINCE = {2: 1 << 13, 3: TRUNCATE}
"""Rights that older kernels don't know, by version"""
SYSTEM = ('/usr', '/lib', '/lib32', '/lib64', '/etc', '/nix', '/gnu', '/snap', '/sys')
DEVICES = ('/dev/null', '/dev/zero', '/dev/random', '/dev/urandom', '/dev/dri')


def program():
    """Where the engine itself lies. It may have been started by a script that lies elsewhere."""
    import bpy

    with open('/proc/self/maps') as file:
        mapped = {line.split(None, 5)[5].strip() for line in file if '/' in line}
    # Libraries load others from beside them.
    libraries = {os.path.dirname(path) for path in mapped if '.so' in os.path.basename(path)}
    resources = {bpy.utils.resource_path(kind) for kind in ('LOCAL', 'SYSTEM')}
    # Some of them are links to elsewhere.
    inside = {entry.path for folder in resources if os.path.isdir(folder) for entry in os.scandir(folder)}
    return mapped | libraries | resources | inside | set(sys.path)


def facts():
    """What the kernel tells of the computer and of the engine. Of other programs it would tell their keys and tokens."""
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
    for path in (*SYSTEM, *facts(), *program(), *rooms['read'], photos):
        allow(path, READ | LIST)
    for path in (*DEVICES, *rooms['write']):
        allow(path, ALL & ~LINKS_AND_PIPES)
    libc.prctl(NO_NEW_RIGHTS, 1, 0, 0, 0)
    call(OBEY, rules, ALL_THREADS if version >= 8 else 0)
    os.close(rules)
    if version < 8:
        # Older kernels leave the threads free that run already, so the engine starts once more, behind its wall.
        import bpy

        # Empty by now. Where it couldn't be made, this names the folder of everybody's temporary files.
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
    """Windows lets a program of low integrity write only where a label allows it. It may read as before."""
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

    def done(answer):
        if not answer:
            raise ctypes.WinError(ctypes.get_last_error())

    sid, mine, trial = pointer(), pointer(), pointer()
    label, acl, there, usual = pointer(), pointer(), ctypes.c_int(), ctypes.c_int()
    done(rights.ConvertStringSecurityDescriptorToSecurityDescriptorW(LABEL, 1, ctypes.byref(label), None))
    done(rights.GetSecurityDescriptorSacl(label, *map(ctypes.byref, (there, acl, usual))))
    for folder in folders:
        why = rights.SetNamedSecurityInfoW(folder, 1, 0x10, None, None, None, acl)
        if why:
            raise ctypes.WinError(why)

    done(rights.ConvertStringSidToSidW(LOW, ctypes.byref(sid)))
    low = Level(sid.value, 0x20)

    def level(token):
        done(rights.SetTokenInformation(token, INTEGRITY, ctypes.byref(low), ctypes.sizeof(low)))

    done(rights.OpenProcessToken(kernel.GetCurrentProcess(), MAY_CHANGE | IMPERSONATE, ctypes.byref(mine)))
    done(rights.DuplicateTokenEx(mine, MAY_ALL, None, IMPERSONATE, IMPERSONATE, ctypes.byref(trial)))
    level(trial)
    # There is no way back up, so this thread tries first whether the engine could still work.
    done(rights.SetThreadToken(None, trial))
    try:
        for folder in folders:
            path = os.path.join(folder, f'{os.getpid()}.tmp')
            with open(path, 'x'):
                pass
            os.remove(path)
    finally:
        done(rights.SetThreadToken(None, None))
    level(mine)
