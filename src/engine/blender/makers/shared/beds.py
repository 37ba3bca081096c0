"""What fits on the printers of the form's list."""

VOLUMES = {
    'bambu': (256, 256, 256),
    'a1mini': (180, 180, 180),
    'h2s': (340, 320, 340),
    'h2d': (325, 320, 320),
    'h2c': (305, 320, 320),
    'a2l': (330, 320, 325),
    'mk4': (250, 210, 220),
    'mini': (180, 180, 180),
    'ender3': (220, 220, 250),
}


def volume(p):
    """Width, depth and height in mm."""
    return (p.bed_w, p.bed_d, p.bed_h) if p.bed == 'custom' else VOLUMES[p.bed]
