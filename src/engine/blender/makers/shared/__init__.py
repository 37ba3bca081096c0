"""Code that the makers of the 3D Studio share. makers/__init__.py explains what a maker is.

`answer` writes the model's files and the reply, `pictures` takes photos, `trace` turns logos into regions,
`sheet` writes SVG and DXF, `threemf` writes 3MF.
"""
