"""All that differs between Blender 4.2 and 5.x stands here."""

import bpy


def name():
    return '.'.join(map(str, bpy.app.version))


def denoise(cycles):
    """Some builds have no denoiser; 4.3 then fails the render."""
    import _cycles

    cycles.use_denoising = bool(getattr(_cycles, 'with_openimagedenoise', False))
    if cycles.use_denoising:
        cycles.denoiser = 'OPENIMAGEDENOISE'
    return cycles.use_denoising


def picture_format(settings, transparent=False):
    if hasattr(settings, 'media_type'):
        settings.media_type = 'IMAGE'
    settings.file_format = 'PNG'
    settings.color_mode = 'RGBA' if transparent else 'RGB'
    settings.color_depth = '8'


def unsigned(scene):
    """Pictures and films that sellers post must not name the owner's folders, nor a buyer in one of them."""
    for name in dir(scene.render):
        if name.startswith('use_stamp'):
            setattr(scene.render, name, False)


def layers_format(settings):
    """Everything a render knows of its picture, as plain numbers."""
    if hasattr(settings, 'media_type'):
        settings.media_type = 'MULTI_LAYER_IMAGE'
    settings.file_format = 'OPEN_EXR_MULTILAYER'
    settings.exr_codec, settings.color_depth = 'NONE', '16'


def video_format(settings):
    if hasattr(settings, 'media_type'):
        settings.media_type = 'VIDEO'
    settings.file_format = 'FFMPEG'


def strips(editor):
    return editor.strips if hasattr(editor, 'strips') else editor.sequences


def plain_colors(scene):
    """Colours go through as they are: pictures were already developed once."""
    scene.display_settings.display_device = 'sRGB'
    for view in ('Standard', 'None'):
        try:
            scene.view_settings.view_transform = view
            return
        except TypeError:
            continue
