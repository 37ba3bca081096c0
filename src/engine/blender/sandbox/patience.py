"""Ends a step that never would by itself, before the back end ends the whole engine over it."""

import ctypes
import threading


class TooLong(Exception):
    pass


class Patience:
    """with Patience(160): ... raises TooLong in there. A single long call is waited for."""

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
