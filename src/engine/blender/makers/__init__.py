"""The makers of the 3D Studio. A maker is a program that makes one kind of thing from the values of a form, for
example rings. Each maker is a file in this folder with a function `run`:

    def run(params, out, say):
        p = form_values(params)                             # p.size instead of params['size']
        bodies = cake([(circle(p.size / 2), 0, 3, 'Coin')], {'Coin': p.color})
        return model(out, bodies, 'Coin', 'Print it flat.', say)

`out` is the folder for the maker's files, and `say('Cutting')` reports progress. The forms are in
src/studio/core/makers/, and shared/ has the code that several makers use.

Most makers build their model with the geometry kit. It uses these words:

    region  a flat shape, which may have holes
    cake    a stack of flat layers, each a region with a lower and an upper height. The function `cake` turns
            the layers into bodies
    body    a closed solid with a name and a color, see kit/body.py

scene/__init__.py explains the words for the finished model, such as part and piece.
"""
