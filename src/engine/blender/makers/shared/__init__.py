"""What the Studio's makers share. A maker is a file beside this folder: `run(params, out, say)` gives the answer.

    def run(params, out, say):
        p = asked(params)
        bodies = cake(...)                                  # with the geometry kit
        return model(out, bodies, 'Ava keychain', 'Print it flat.', say=say)

`answer` writes the model's files and the reply, `pictures` takes photos, `trace` turns logos into regions,
`sheet` writes SVG and DXF, `threemf` writes 3MF.
"""
