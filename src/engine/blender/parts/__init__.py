from .registry import UnknownPart, build, catalogue, made

__all__ = ['UnknownPart', 'build', 'catalogue', 'made']
