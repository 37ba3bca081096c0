"""Everything that differs between Blender 4.2 and 5.x."""

import bpy


def name():
    return '.'.join(map(str, bpy.app.version))


def denoise(cycles):
    """Turns on denoising if this build of Blender has it. Without the check 4.3 fails the render."""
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
    """Leaves metadata out of pictures and videos. Sellers post them, and the paths could name the owner's folders or
    a buyer."""
    for name in dir(scene.render):
        if name.startswith('use_stamp'):
            setattr(scene.render, name, False)


def layers_format(settings):
    """Saves all layers of a render as plain numbers."""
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
    """Saves colors unchanged, because the pictures already had their tones adjusted when they were rendered."""
    scene.display_settings.display_device = 'sRGB'
    for view in ('Standard', 'None'):
        try:
            scene.view_settings.view_transform = view
            return
        except TypeError:
            continue
