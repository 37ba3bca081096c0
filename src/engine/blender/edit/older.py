"""Parts of models saved before it was noted what their settings had made."""

from edit import exact, library
from scene import lettering, made, parts


def again(f):
    """The surface and colours that a part's settings make; None when it has none."""
    if f['kind'] == 'design' and 'design' in f:
        one = library.found(f['design']['part'])
        return library.design(one, library.checked(one, f['design']['params']))
    if 'letters' in f:
        words = f['letters']
        return lettering.solid(words['text'], words['font'], words['size']), []
    if 'exact' in f and not f['exact']['kind'].startswith('hw_'):
        return exact.solid(f['exact']['kind'], f['exact']['values'])[:2]
    return None


def recall():
    """So that they tell, too, what was shaped or painted by hand."""
    for part in parts.every():
        f = parts.facts(part)
        if 'made' in f:
            continue
        try:
            found = again(f)
        except Exception:  # A design or photo that is gone can't have other settings either.
            continue
        if found:
            made.would_be(part, *found)
