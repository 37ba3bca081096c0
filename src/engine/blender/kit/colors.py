"""The filament colors that designs use by default. A design takes two to four: cream for the quiet part and
one small accent."""

RED = '#d8392b'
CREAM = '#f3e8d3'
MOSS = '#8aa653'
GREEN = '#2f7d4f'
WOOD = '#b8793f'
BROWN = '#6b4229'
TEAL = '#1f7f80'
MUSTARD = '#e2a233'
BLUSH = '#eda08f'
LILAC = '#a98fd0'
NIGHT = '#27336b'
GREY = '#8b93a3'
INK = '#23232b'
