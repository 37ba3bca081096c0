"""A small PDF writer: pages of lines, filled shapes and text, in mm from the lower left corner."""

import zlib

import numpy as np

MM = 72 / 25.4
# Widths of Helvetica's characters from space to tilde, in thousandths of the size.
WIDTHS = (
    278,
    278,
    355,
    556,
    556,
    889,
    667,
    191,
    333,
    333,
    389,
    584,
    278,
    333,
    278,
    278,
    556,
    556,
    556,
    556,
    556,
    556,
    556,
    556,
    556,
    556,
    278,
    278,
    584,
    584,
    584,
    556,
    1015,
    667,
    667,
    722,
    722,
    667,
    611,
    778,
    722,
    278,
    500,
    667,
    556,
    833,
    722,
    778,
    667,
    778,
    722,
    667,
    611,
    722,
    667,
    944,
    667,
    667,
    611,
    278,
    278,
    278,
    469,
    556,
    333,
    556,
    556,
    500,
    556,
    556,
    278,
    556,
    556,
    222,
    222,
    500,
    222,
    833,
    556,
    556,
    556,
    556,
    333,
    500,
    278,
    556,
    500,
    722,
    500,
    500,
    500,
    334,
    260,
    334,
    584,
)


class Pdf:
    def __init__(self, wide, high):
        self.size = wide, high
        self.pages = []

    def page(self):
        self.pages.append([])

    def put(self, text):
        self.pages[-1].append(text)

    def lines(self, segments, thick=0.25, gray=0.0, dash=None):
        """`segments`: the two ends of each line, as an array (N, 2, 2)"""
        segments = np.asarray(segments, float).reshape(-1, 4) * MM
        if len(segments):
            dashes = f'[{" ".join(f"{d * MM:.2f}" for d in dash)}] 0 d' if dash else '[] 0 d'
            self.put(f'{gray:.2f} G {thick * MM:.3f} w 1 J 1 j {dashes}')
            self.put('\n'.join('%.2f %.2f m %.2f %.2f l' % tuple(s) for s in segments.tolist()) + '\nS')

    def fill(self, loops, gray=0.0):
        self.put(f'{gray:.2f} g')
        for loop in loops:
            path = [f'{x * MM:.2f} {y * MM:.2f}' for x, y in loop]
            self.put(f'{path[0]} m ' + ' '.join(f'{p} l' for p in path[1:]) + ' h')
        self.put('f*')

    def text(self, x, y, words, size=3.2, align='left', bold=False, turn=False, gray=0.0):
        """`size`: height of the capital letters in mm. Letters that the PDF's own font lacks are drawn as shapes."""
        points = size * MM * 1.39
        wide = text_width(words, size, bold)
        shift = {'left': 0, 'center': -wide / 2, 'right': -wide}[align]
        try:
            data = words.encode('cp1252')
        except UnicodeEncodeError:
            from kit.text import text
            from kit.work import move

            region = text(words, size, 'roboto-slab', align='left')
            if region:
                low = min(l[:, 0].min() for l in region)
                shift = {'left': -low, 'center': 0, 'right': low}[align]
                self.fill(move(region, x + shift, y + size / 2), gray)
            return
        escaped = data.replace(b'\\', b'\\\\').replace(b'(', b'\\(').replace(b')', b'\\)').decode('latin-1')
        place = (0, 1, -1, 0, x, y + shift) if turn else (1, 0, 0, 1, x + shift, y)
        matrix = ' '.join(f'{v:.2f}' for v in (*place[:4], place[4] * MM, place[5] * MM))
        self.put(f'BT {gray:.2f} g /F{2 if bold else 1} {points:.2f} Tf {matrix} Tm ({escaped}) Tj ET')

    def save(self, path):
        wide, high = (v * MM for v in self.size)
        n = len(self.pages)
        kids = ' '.join(f'{5 + 2 * i} 0 R' for i in range(n))
        font = '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica{} /Encoding /WinAnsiEncoding >>'
        parts = [
            b'<< /Type /Catalog /Pages 2 0 R >>',
            f'<< /Type /Pages /Kids [{kids}] /Count {n} >>'.encode(),
            font.format('').encode(),
            font.format('-Bold').encode(),
        ]
        for i, page in enumerate(self.pages):
            data = zlib.compress('\n'.join(page).encode('latin-1'))
            parts.append(
                f'<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {wide:.2f} {high:.2f}] /Contents {6 + 2 * i} 0 R '
                '/Resources << /Font << /F1 3 0 R /F2 4 0 R >> >> >>'.encode()
            )
            parts.append(
                f'<< /Length {len(data)} /Filter /FlateDecode >>\nstream\n'.encode() + data + b'\nendstream'
            )
        out, places = b'%PDF-1.4\n%\xe2\xe3\xcf\xd3\n', []
        for i, part in enumerate(parts, 1):
            places.append(len(out))
            out += f'{i} 0 obj\n'.encode() + part + b'\nendobj\n'
        table = ''.join(f'{p:010d} 00000 n \n' for p in places)
        out += f'xref\n0 {len(parts) + 1}\n0000000000 65535 f \n{table}'.encode() + (
            f'trailer\n<< /Size {len(parts) + 1} /Root 1 0 R >>\nstartxref\n{len(out)}\n%%EOF\n'.encode()
        )
        with open(path, 'wb') as file:
            file.write(out)


def text_width(words, size, bold=False):
    wide = sum(WIDTHS[ord(c) - 32] if 32 <= ord(c) < 127 else 556 for c in words)
    return wide / 1000 * size * 1.39 * (1.06 if bold else 1)
