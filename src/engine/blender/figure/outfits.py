"""Sets of clothes to put on at once, and what each starter wears when it comes."""

OUTFITS = {
    'casual': [('tshirt', {}), ('jeans', {}), ('sneakers', {})],
    'sporty': [('tank_top', {}), ('shorts', {}), ('sneakers', {}), ('cap_baseball', {})],
    'summer': [('dress', {}), ('sandals', {})],
    'winter': [('sweater', {}), ('cargo_pants', {}), ('boots', {}), ('beanie', {}), ('scarf', {})],
    'office': [('button_shirt', {}), ('leggings', {'stripes': False}), ('boots', {}), ('tie', {})],
    'chef': [('button_shirt', {'sleeves': 'long'}), ('cargo_pants', {}), ('sneakers', {}), ('chef_hat', {})],
    'cowboy': [('button_shirt', {}), ('jeans', {}), ('cowboy_boots', {}), ('cowboy_hat', {}), ('belt', {})],
    'wizard': [('robe', {}), ('boots', {}), ('wizard_hat', {}), ('staff_magic', {})],
    'knight': [('leggings', {'stripes': False}), ('chest_plate', {}), ('gauntlets', {}), ('boots', {}), ('helmet_knight', {}), ('sword_long', {}), ('shield_kite', {})],
    'superhero': [('leggings', {'stripes': False}), ('tank_top', {}), ('boots', {}), ('belt', {}), ('cape', {})],
    'royal': [('robe', {}), ('crown', {}), ('cape', {}), ('boots', {})],
    'fairy': [('dress', {}), ('slippers', {}), ('wings_fairy', {}), ('tiara', {}), ('wand', {})],
    'space': [('power_armor', {}), ('tech_gauntlets', {}), ('boots', {}), ('jetpack', {}), ('blaster_pistol', {})],
    'graduation': [('robe', {}), ('grad_cap', {}), ('sneakers', {})],
    'none': [],
}
LABELS = {'none': 'Nothing on'}

# What a starter comes with: the hair, then an outfit with the colours of its pieces.
COMES = {
    'child': ([('hair_short', {})], [('tshirt', '#f2b632'), ('jeans', None), ('sneakers', None)]),
    'toddler': ([('hair_short', {})], [('tshirt', '#ef8354'), ('overalls', None), ('sneakers', '#3d7fd9')]),
    'woman': ([('hair_long', {})], [('tshirt', '#e9e2d0'), ('jeans', None), ('sneakers', None)]),
    'man': ([('hair_short', {})], [('button_shirt', None), ('cargo_pants', '#4a5568'), ('boots', None)]),
    'hero': ([('hair_short', {})], [('tank_top', '#2f6fd0'), ('leggings', '#2f6fd0'), ('boots', '#d63a3a'), ('belt', '#f0b13c'), ('cape', None)]),
    'heroine': ([('hair_ponytail', {})], [('tank_top', '#8a3ffc'), ('leggings', '#3b3552'), ('boots', '#f0b13c'), ('belt', '#f0b13c'), ('cape', '#ef5da8')]),
    'grandma': ([('hair_bun', {})], [('sweater', '#b784c9'), ('skirt', '#5b5f97'), ('slippers', None), ('glasses', None)]),
    'grandpa': ([('hair_short', {}), ('mustache_classic', {})], [('sweater', '#5c8f6b'), ('cargo_pants', '#8a7458'), ('slippers', '#8a5a3c'), ('glasses', None)]),
}
HAIR = {'grandma': '#dcd9d3', 'grandpa': '#dcd9d3', 'woman': '#6b3a1f', 'heroine': '#b8481f', 'toddler': '#c98b4b', 'hero': '#2b211d'}
