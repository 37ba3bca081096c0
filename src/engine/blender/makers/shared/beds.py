def bed_size(p):
    """Returns width, depth and height of what the chosen printer can print, in mm."""
    return (p.bed_w, p.bed_d, p.bed_h)
