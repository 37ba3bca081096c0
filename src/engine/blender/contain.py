"""Restricts the engine as far as the system allows, because it runs steps that an AI wrote. This is the second line
of defense. The first is sandbox/check.py, which checks a step before it runs."""

import ctypes
import os
import socket
import struct
import sys
from functools import lru_cache

from contain_files import close_files

MEMORY = 0.6
"""Share of the computer's memory that the engine may use. On a Mac back/memory_watch.ts enforces it."""


def shut_in():
    """Called when the engine starts. From then on it can't start programs, use up all memory or write outside of its
    folders. On Linux it also has no network and can read only what it needs. On a Mac there is nothing to do here,
    because the engine was started in a sandbox."""
    walls = {'linux': (close_files, limit_memory, forbid_calls), 'win32': (join_job, close_files)}
    for wall in walls.get(sys.platform, ()):
        try:
            wall()
        except (OSError, AttributeError, KeyError) as error:
            # Go on with the other restrictions. engine.ts looks for this text and copies it into the support log.
            print(f'The engine runs without a limit: {wall.__name__}: {error}', file=sys.stderr, flush=True)


def limit_memory():
    import resource

    most = int(os.sysconf('SC_PAGE_SIZE') * os.sysconf('SC_PHYS_PAGES') * MEMORY)
    resource.setrlimit(resource.RLIMIT_DATA, (most, most))


MACHINES = {'x86_64': (0xC000003E, 317, 0), 'aarch64': (0xC00000B7, 277, 1)}
"""For each processor: its code in the kernel, the number of the system call `seccomp`, and the column with its
numbers in `CALLS`."""
CALLS = {
    'execve': (59, 221),
    'execveat': (322, 281),
    'socket': (41, 198),
    'ptrace': (101, 117),
    'process_vm_readv': (310, 270),
    'process_vm_writev': (311, 271),
    'pidfd_getfd': (438, 438),
    'io_uring_setup': (425, 425),
    # These could end other programs.
    'kill': (62, 129),
    'tkill': (200, 130),
    'tgkill': (234, 131),
    'rt_sigqueueinfo': (129, 138),
    'rt_tgsigqueueinfo': (297, 240),
    'pidfd_send_signal': (424, 424),
    # These could slow other programs down.
    'setpriority': (141, 140),
    'ioprio_set': (251, 30),
    # These could lock the owner out of a file. Landlock doesn't control them.
    'chmod': (90, None),
    'fchmod': (91, 52),
    'fchmodat': (268, 53),
    'fchmodat2': (452, 452),
    'setxattr': (188, 5),
    'lsetxattr': (189, 6),
    'fsetxattr': (190, 7),
    'setxattrat': (463, 463),
}
FOR_ITSELF = {
    'prlimit64': (302, 261),
    'sched_setparam': (142, 118),
    'sched_setscheduler': (144, 119),
    'sched_setaffinity': (203, 122),
    'sched_setattr': (314, 274),
}
"""The first argument of these calls chooses a process. Only 0, the engine itself, is allowed."""
OWNERS = {'fcntl': ((72, 25), (8, 15)), 'ioctl': ((16, 29), (0x8901, 0x8902))}
"""Values of the second argument that are refused. They choose which process gets a file's signals, and a signal can
end a process."""
NO_NEW_RIGHTS = 38
ALL_THREADS, KEEP_SPEED = 1, 4
LOAD, EQUAL, FROM, ANSWER = 0x20, 0x15, 0x35, 0x06
ALLOW, NOT_PERMITTED = 0x7FFF0000, 0x00050001
CALL, MACHINE, FIRST, SECOND = 0, 4, 16, 24
REFUSE = -1
OTHER_NUMBERS = 0x40000000


def forbid_calls():
    """Installs a filter for system calls in the kernel. It applies to all threads and can't be removed."""
    machine, seccomp, column = MACHINES[os.uname().machine]
    # Each step: operation, steps to skip if true, steps to skip if false, and the number to load or compare. REFUSE
    # jumps to the last step.
    steps = [
        (LOAD, 0, 0, MACHINE),
        (EQUAL, 0, REFUSE, machine),
        (LOAD, 0, 0, CALL),
        (FROM, REFUSE, 0, OTHER_NUMBERS),
        *[(EQUAL, REFUSE, 0, call[column]) for call in CALLS.values() if call[column] is not None],
    ]
    for call in FOR_ITSELF.values():
        steps += [(EQUAL, 0, 3, call[column]), (LOAD, 0, 0, FIRST), (EQUAL, 0, REFUSE, 0), (LOAD, 0, 0, CALL)]
    for call, (first, second) in OWNERS.values():
        steps += [(EQUAL, 0, 4, call[column]), (LOAD, 0, 0, SECOND)]
        steps += [(EQUAL, REFUSE, 0, first), (EQUAL, REFUSE, 0, second), (LOAD, 0, 0, CALL)]
    steps += [(ANSWER, 0, 0, ALLOW), (ANSWER, 0, 0, NOT_PERMITTED)]
    last = len(steps) - 1
    steps = [
        (operation, *(last - at - 1 if way == REFUSE else way for way in ways), number)
        for at, (operation, *ways, number) in enumerate(steps)
    ]
    code = b''.join(struct.pack('HBBI', *step) for step in steps)
    program = struct.pack('HP', len(steps), ctypes.cast(ctypes.c_char_p(code), ctypes.c_void_p).value)
    libc = ctypes.CDLL(None, use_errno=True)
    if libc.prctl(NO_NEW_RIGHTS, 1, 0, 0, 0) or libc.syscall(seccomp, 1, ALL_THREADS | KEEP_SPEED, program):
        raise OSError(ctypes.get_errno(), 'no filter for system calls')


class Basic(ctypes.Structure):
    _fields_ = [
        ('process_time', ctypes.c_int64), ('job_time', ctypes.c_int64), ('flags', ctypes.c_uint32),
        ('least_set', ctypes.c_size_t), ('most_set', ctypes.c_size_t), ('processes', ctypes.c_uint32),
        ('affinity', ctypes.c_size_t), ('priority', ctypes.c_uint32), ('scheduling', ctypes.c_uint32),
    ]  # fmt: skip


class Limits(ctypes.Structure):
    _fields_ = [
        ('basic', Basic), ('io', ctypes.c_uint64 * 6), ('process_memory', ctypes.c_size_t),
        ('job_memory', ctypes.c_size_t), ('process_peak', ctypes.c_size_t), ('job_peak', ctypes.c_size_t),
    ]  # fmt: skip


class Memory(ctypes.Structure):
    _fields_ = [
        ('length', ctypes.c_uint32), ('load', ctypes.c_uint32), ('total', ctypes.c_uint64),
        ('rest', ctypes.c_uint64 * 6),
    ]  # fmt: skip


EXTENDED_LIMITS = 9
ONE_PROCESS = 0x8
PROCESS_MEMORY = 0x100


def join_job():
    kernel = ctypes.WinDLL('kernel32', use_last_error=True)
    handle, pointer = ctypes.c_void_p, ctypes.c_void_p
    kernel.CreateJobObjectW.restype = kernel.GetCurrentProcess.restype = handle
    kernel.CreateJobObjectW.argtypes = [pointer, pointer]
    kernel.SetInformationJobObject.argtypes = [handle, ctypes.c_int, pointer, ctypes.c_uint32]
    kernel.AssignProcessToJobObject.argtypes = [handle, handle]
    kernel.GlobalMemoryStatusEx.argtypes = [pointer]

    def checked(answer):
        if not answer:
            raise ctypes.WinError(ctypes.get_last_error())
        return answer

    memory = Memory(length=ctypes.sizeof(Memory))
    checked(kernel.GlobalMemoryStatusEx(ctypes.byref(memory)))
    limits = Limits(process_memory=int(memory.total * MEMORY))
    limits.basic.flags, limits.basic.processes = ONE_PROCESS | PROCESS_MEMORY, 1
    job = checked(kernel.CreateJobObjectW(None, None))
    checked(kernel.SetInformationJobObject(job, EXTENDED_LIMITS, ctypes.byref(limits), ctypes.sizeof(limits)))
    checked(kernel.AssignProcessToJobObject(job, kernel.GetCurrentProcess()))


@lru_cache
def holds():
    """Tries whether the sandbox that the engine was started in really works."""
    return all(refused(act) for act in (write_outside, start_program, reach_out))


def refused(act):
    try:
        act()
    except PermissionError:
        return True
    except OSError:
        pass
    return False


def write_outside():
    path = os.path.join(os.path.expanduser('~'), f'.pelmora-{os.getpid()}')
    with open(path, 'x'):
        os.remove(path)


def start_program():
    os.waitpid(os.posix_spawn('/usr/bin/true', ['true'], {}), 0)


def reach_out():
    # No server has to listen on this port: "connection refused" also proves that the network can be reached.
    with socket.socket() as line:
        line.settimeout(1)
        line.connect(('127.0.0.1', 9))
