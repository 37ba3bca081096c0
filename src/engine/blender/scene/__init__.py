"""The open model: its parts, their surfaces, and the files and pictures made of them."""
