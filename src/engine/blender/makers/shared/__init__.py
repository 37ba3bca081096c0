"""Code that the Studio's makers share. A maker is a file next to this folder. Its `run(params, out, say)` returns the
answer: `params` are the form's values, `out` is the job's folder, and `say` reports progress.

    def run(params, out, say):
        p = form_values(params)
        bodies = cake(...)                                  # with the geometry kit
        return model(out, bodies, 'Ava keychain', 'Print it flat.', say=say)

`answer` writes the model's files and the reply, `pictures` takes photos, `trace` turns logos into regions,
`sheet` writes SVG and DXF, `threemf` writes 3MF.
"""
