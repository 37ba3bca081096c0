"""Sets of clothes that are put on together, and what each starter figure wears at first."""

OUTFITS = {
    'casual': [('tshirt', {}), ('jeans', {}), ('sneakers', {})],
    'sporty': [
        ('tank_top', {}),
        ('shorts', {}, '#2f3f5c'),
        ('sneakers', {}, '#e8743b'),
        ('cap_baseball', {}),
    ],
    'summer': [('dress', {}), ('sandals', {})],
    'winter': [
        ('sweater', {}),
        ('cargo_pants', {}, '#4a5568'),
        ('boots', {}),
        ('beanie', {}),
        ('scarf', {}, '#f0b13c'),
    ],
    'office': [
        ('button_shirt', {}, '#f4f1ea'),
        ('jeans', {'patches': False}, '#3a4256'),
        ('boots', {}, '#3a2a22'),
        ('tie', {}),
    ],
    'suit': [
        ('jeans', {'patches': False}, '#2f3a52'),
        ('jacket', {'style': 'suit'}, '#2f3a52'),
        ('boots', {}, '#2a2226'),
        ('bow_tie', {}),
    ],
    'chef': [
        ('button_shirt', {'pocket': False}, '#f7f5ef'),
        ('jeans', {'patches': False}, '#4a4f5e'),
        ('sneakers', {}, '#2f3340'),
        ('chef_hat', {}),
    ],
    'cowboy': [
        ('button_shirt', {}, '#c8553d'),
        ('jeans', {}),
        ('cowboy_boots', {}),
        ('cowboy_hat', {}),
        ('belt', {}),
    ],
    'wizard': [
        ('robe', {}),
        ('boots', {}),
        ('wizard_hat', {}),
        ('beard_full', {'length': 2.4}, '#e6e3dc'),
        ('staff_magic', {}),
    ],
    'witch': [
        ('dress', {'dots': False, 'sleeves': 'long', 'length': 1.6}, '#3a2a4d'),
        ('boots', {}, '#2b2433'),
        ('witch_hat', {}),
        ('wand', {'tip': 'ball', 'glow': '#7be37a'}),
    ],
    'knight': [
        ('sweater', {'pattern': 'ribs'}, '#8e97a3'),
        ('leggings', {'stripes': False}, '#6f7784'),
        ('chest_plate', {}),
        ('shoulder_pads', {}),
        ('gauntlets', {}),
        ('boots', {}, '#7f8896'),
        ('helmet_knight', {'visor': 'open'}),
        ('sword_long', {}),
        ('shield_kite', {}),
    ],
    'viking': [
        ('sweater', {'pattern': 'plain'}, '#8a6a48'),
        ('cargo_pants', {'pockets': False}, '#5a4636'),
        ('boots', {}),
        ('belt', {}),
        ('helmet_viking', {}),
        ('axe_battle', {}),
        ('shield_round', {}),
    ],
    'superhero': [
        ('tank_top', {'stripe': False}, '#2f6fd0'),
        ('leggings', {'stripes': False}, '#2f6fd0'),
        ('boots', {}, '#d63a3a'),
        ('belt', {}, '#f0b13c'),
        ('cape', {}, '#d63a3a'),
    ],
    'royal': [('robe', {}, '#7a2340'), ('boots', {}), ('crown', {}), ('cape', {}, '#c4283c')],
    'fairy': [
        ('dress', {}, '#ef9ac4'),
        ('slippers', {'ears': 'plain'}, '#ef9ac4'),
        ('wings_fairy', {}),
        ('tiara', {}),
        ('wand', {}),
    ],
    'space': [
        ('power_armor', {}, '#e8ebf2'),
        ('tech_gauntlets', {}),
        ('boots', {}, '#4b5a78'),
        ('jetpack', {}),
        ('blaster_pistol', {}),
    ],
    'graduation': [
        ('robe', {'trim': '#f0b13c', 'belt': False}, '#26304f'),
        ('grad_cap', {}),
        ('sneakers', {}, '#2b2730'),
    ],
    'santa': [
        ('jacket', {'shirt': '#f4f1ea'}, '#cf2e2e'),
        ('cargo_pants', {'pockets': False}, '#cf2e2e'),
        ('boots', {}, '#2b2730'),
        ('belt', {}, '#2b2730'),
        ('santa_hat', {}),
        ('beard_full', {'length': 1.8}, '#f4f1ea'),
    ],
    'none': [],
}
"""Each entry is (part, settings, color). Without a color, the part keeps its own."""

# The usual outfit of each starter figure: its hair, then its clothes with their colors.
COMES = {
    'child': ([('hair_short', {})], [('tshirt', '#f2b632'), ('jeans', None), ('sneakers', None)]),
    'toddler': ([('hair_short', {})], [('tshirt', '#ef8354'), ('overalls', None), ('sneakers', '#3d7fd9')]),
    'woman': ([('hair_long', {})], [('tshirt', '#e9e2d0'), ('jeans', None), ('sneakers', None)]),
    'man': ([('hair_short', {})], [('button_shirt', None), ('cargo_pants', '#4a5568'), ('boots', None)]),
    'hero': (
        [('hair_short', {})],
        [
            ('tank_top', '#2f6fd0'),
            ('leggings', '#2f6fd0'),
            ('boots', '#d63a3a'),
            ('belt', '#f0b13c'),
            ('cape', None),
        ],
    ),
    'heroine': (
        [('hair_ponytail', {})],
        [
            ('tank_top', '#8a3ffc'),
            ('leggings', '#3b3552'),
            ('boots', '#f0b13c'),
            ('belt', '#f0b13c'),
            ('cape', '#ef5da8'),
        ],
    ),
    'grandma': (
        [('hair_bun', {})],
        [('sweater', '#b784c9'), ('skirt', '#5b5f97'), ('slippers', None), ('glasses', None)],
    ),
    'grandpa': (
        [('hair_short', {}), ('mustache_classic', {})],
        [('sweater', '#5c8f6b'), ('cargo_pants', '#8a7458'), ('slippers', '#8a5a3c'), ('glasses', None)],
    ),
}
HAIR = {
    'grandma': '#dcd9d3',
    'grandpa': '#dcd9d3',
    'woman': '#6b3a1f',
    'heroine': '#b8481f',
    'toddler': '#c98b4b',
    'hero': '#2b211d',
}
