"""The open model: its parts, their surfaces, and the files and pictures made of them.

The engine's scripts use these words:

    part        one mesh object of the model, see parts.py
    facts       what the project file stores about a part, such as its name and its settings
    hole block  a part that cuts a hole into other parts and isn't printed itself
    piece       parts that are printed as one object
    surface     the points and faces of a part as arrays, see surface.py
    shell       a group of connected faces
    solid       a closed shell, with the cavities inside it
    body        a solid that is built by the kit, before it becomes a part
    plate       the printer's print bed, at z = 0
    build step  a script by an AI that builds or changes parts
"""
