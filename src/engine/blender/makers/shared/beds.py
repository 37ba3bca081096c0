"""What fits on the printer that was chosen."""


def volume(p):
    """Width, depth and height in mm."""
    return (p.bed_w, p.bed_d, p.bed_h)
