"""Makes a guide for assembling a model, to print: an exploded view, a list of parts and a picture for each
step."""

import base64
import os
from contextlib import suppress
from html import escape

import numpy as np
from scene import fitting, parts
from wire import Refused

from .shared import pictures, tints
from .shared.answer import form_values, file_entry, longest, mm, only_files

MOST = 24
"""The most steps. If there are more parts, several share a step."""


def run(params, out, say):
    p = form_values(params)
    chosen = parts.solid()
    if len(chosen) < 2:
        pieces = sum(len(fitting.loose(parts.shape(part, True))) for part in chosen)
        if pieces > 1:
            raise Refused(
                f'Its {pieces} pieces lie side by side as they print, so nobody can tell how they go together. '
                'Make each a part of its own in the 3D Workshop and put them in place first.'
            )
        raise Refused(
            'That model has only one part, so there is nothing to put together. Use Split for printing first.'
        )
    put_together(chosen)
    parts.drop(chosen)
    title = p.title.strip() or params.get('model_name') or 'Model'
    pins = [part for part in chosen if parts.facts(part).get('pins')]
    order = built([part for part in chosen if part not in pins])
    names = labels([*order, *pins])
    say('Drawing the exploded view')
    place = lambda name: os.path.join(out, name)
    explosion = place('exploded view.png')
    pictures.of_parts(order, explosion, 'white', wide=1200, high=900, samples=32, apart=order)
    whole = place('finished.png')
    pictures.of_parts(order, whole, 'white', wide=900, high=900)
    groups = [list(g) for g in np.array_split(np.arange(len(order)), min(len(order), MOST))]
    steps, cards = [], []
    for i, part in enumerate([*order, *pins]):
        say(f'Drawing part {i + 1} of {len(names)}')
        path = place(f'part {i + 1}.png')
        pictures.of_parts([part], path, 'white', wide=300, high=300, samples=16)
        low, high = parts.bounds([part])
        cards.append((path, names[i], mm(*(high - low)), tints.named(parts.palette(part)[0])))
    for n, group in enumerate(groups[1:], 1):
        say(f'Drawing step {n} of {len(groups) - 1}')
        path = place(f'step {n}.png')
        step(order[: group[-1] + 1], [order[i] for i in group], path)
        steps.append((path, [names[i] for i in group]))
    start = f'Begin with {", ".join(names[: len(groups[0])])}.'
    if pins:
        start += ' Before you add a piece, put the pins into the holes that it goes onto.'
    html = place('guide.html')
    with open(html, 'w', encoding='utf-8') as file:
        file.write(page(title, explosion, whole, cards, steps, start))
    text = f'{len(names)} parts, {len(steps)} {"step" if len(steps) == 1 else "steps"}. Put the printed guide into the box.'
    for path in [c[0] for c in cards]:
        with suppress(PermissionError):
            os.remove(path)
    files = [file_entry(html, 'The guide as a web page', 'html'), file_entry(explosion, 'Exploded view')]
    return only_files(
        f'How to put together {title}'[:120],
        text,
        files,
        explosion,
        pdf_from_html=html,
        pdf_path=place('guide.pdf'),
        pdf_label='Assembly guide (PDF)',
        pdf_page=params.get('paper'),
    )


def put_together(chosen):
    """Moves the parts to their places in the assembled object. The maker that built them has stored these
    places, see `note_places`. If there are new parts or copies, some have no place of their own, so nothing
    is moved."""
    homes = [parts.facts(part).get('belongs') for part in chosen]
    if not all(homes) or len({str(home) for home in homes}) < len(homes):
        return
    # If the owner has resized the model, all its parts have grown equally. If something was added to a part,
    # only that one is longer, so the smallest growth counts.
    grown = min(longest(part) / home['long'] for part, home in zip(chosen, homes))
    for part, home in zip(chosen, homes):
        matrix = np.array(home['way'])
        matrix[:3, :3] *= np.linalg.norm(parts.matrix(part)[:3, 0])
        matrix[:3, 3] *= grown
        parts.place(part, matrix)


def built(chosen):
    """Returns the parts in the order of assembly. It begins with the largest one on the ground. Then comes
    whatever is closest to the parts that are already there."""
    boxes = {parts.id_of(part): parts.bounds([part]) for part in chosen}
    volume = lambda part: float(np.prod(np.subtract(*boxes[parts.id_of(part)][::-1])))
    ground = min(b[0][2] for b in boxes.values())
    first = max((part for part in chosen if boxes[parts.id_of(part)][0][2] < ground + 1), key=volume)
    order, left = [first], [part for part in chosen if part is not first]
    while left:
        low = np.min([boxes[parts.id_of(part)][0] for part in order], 0)
        high = np.max([boxes[parts.id_of(part)][1] for part in order], 0)

        def gap(part, low=low, high=high):
            a, b = boxes[parts.id_of(part)]
            return float(np.maximum(0, np.maximum(a - high, low - b)).max()), a[2], -volume(part)

        best = min(left, key=gap)
        order.append(best)
        left = [part for part in left if part is not best]
    return order


def labels(order):
    """Returns the parts' names, numbered where they are the same."""
    out = []
    for part in order:
        name = parts.facts(part)['name']
        n = 2
        while name in out:
            name = f'{parts.facts(part)["name"]} {n}'
            n += 1
        out.append(name)
    return out


def step(assembled, new, path):
    """Takes the picture of a step: earlier parts are pale gray, and new ones have their colors."""
    old = [(part, parts.shape(part), parts.palette(part)) for part in assembled if part not in new]
    for part, shape, names in old:
        parts.reshape(part, shape, ['#d9dce0'] * len(names))
    pictures.of_parts(assembled, path, 'white', wide=700, high=700, samples=24)
    for part, shape, names in old:
        parts.reshape(part, shape, names)


def inline(path):
    with open(path, 'rb') as file:
        return 'data:image/png;base64,' + base64.b64encode(file.read()).decode()


def page(title, explosion, whole, cards, steps, start):
    rows = ''.join(
        f'<li><img src="{inline(path)}" alt=""><b>{i}. {escape(name)}</b><span>{escape(size)}, {tint.lower()}</span></li>'
        for i, (path, name, size, tint) in enumerate(cards, 1)
    )
    todo = ''.join(
        f'<figure><img src="{inline(path)}" alt=""><figcaption><b>{i}</b> Add {escape(", ".join(names))}.</figcaption></figure>'
        for i, (path, names) in enumerate(steps, 1)
    )
    return f'''<!doctype html><html lang="en"><meta charset="utf-8"><title>{escape(title)}</title>
<style>body{{font:15px/1.45 system-ui,sans-serif;color:#222a44;margin:32px auto;max-width:760px}}h1{{font-size:30px;margin:0 0 8px}}
h2{{font-size:20px;margin:28px 0 8px;break-after:avoid}}img{{max-width:100%}}.big{{width:100%}}
ul{{display:grid;grid-template-columns:repeat(4,1fr);gap:14px;padding:0;list-style:none}}
li{{break-inside:avoid;font-size:13px}}li img{{display:block}}
li b,li span{{display:block}}.steps{{display:grid;grid-template-columns:1fr 1fr;gap:18px}}figure{{margin:0;break-inside:avoid}}
figcaption b{{display:inline-block;min-width:1.7em;line-height:1.7em;text-align:center;border-radius:50%;
background:#222a44;color:#fff;margin-right:6px}}</style>
<h1>{escape(title)}</h1><img class="big" src="{inline(explosion)}" alt="All parts apart">
<h2>Parts</h2><ul>{rows}</ul><h2>Steps</h2><p>{escape(start)}</p><div class="steps">{todo}
<figure><img src="{inline(whole)}" alt=""><figcaption><b>✓</b> Done.</figcaption></figure></div></html>'''
