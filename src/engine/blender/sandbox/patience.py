"""Stops a step that would never end, before the back end ends the whole engine."""

import ctypes
import threading


class TooLong(Exception):
    pass


class Patience:
    """`with Patience(160): ...` raises TooLong inside the block. A single long call into Blender can't be
    interrupted."""

    def __init__(self, seconds):
        self.timer = threading.Timer(seconds, self.lose)
        self.timer.daemon = True
        self.lock, self.over, self.thread = threading.Lock(), False, threading.get_ident()

    def lose(self):
        with self.lock:
            if not self.over:
                ctypes.pythonapi.PyThreadState_SetAsyncExc(
                    ctypes.c_ulong(self.thread), ctypes.py_object(TooLong)
                )

    def __enter__(self):
        self.timer.start()

    def __exit__(self, *_):
        with self.lock:
            self.over = True
        self.timer.cancel()
