"""Joins pictures into an MP4 with Blender's own video export."""

import glob
import os

import bpy
import versions
from wire import Refused


def join(folder, path, fps, size=None):
    """Joins all PNG files of the folder, in the order of their names. Returns the path of the video."""
    frames = sorted(f for f in os.listdir(folder) if f.endswith('.png'))
    if not frames:
        raise Refused('There are no pictures to make a video of.')
    scene = bpy.data.scenes.new('video')
    try:
        strips = versions.strips(scene.sequence_editor_create())
        strip = strips.new_image('frames', os.path.join(folder, frames[0]), 1, 1)
        for frame in frames[1:]:
            strip.elements.append(frame)
        strip.frame_final_duration = len(frames)
        wide, high = size or picture_size(os.path.join(folder, frames[0]))
        # The video format needs even sides.
        scene.render.resolution_x, scene.render.resolution_y = wide // 2 * 2, high // 2 * 2
        scene.render.resolution_percentage = 100
        own = picture_size(os.path.join(folder, frames[0]))
        strip.transform.scale_x = strip.transform.scale_y = wide / own[0]
        scene.frame_start, scene.frame_end = 1, len(frames)
        scene.render.fps, scene.render.fps_base = int(fps), 1
        versions.video_format(scene.render.image_settings)
        video = scene.render.ffmpeg
        video.format, video.codec = 'MPEG4', 'H264'
        video.constant_rate_factor, video.ffmpeg_preset = 'HIGH', 'GOOD'
        video.gopsize, video.audio_codec = 12, 'NONE'
        versions.plain_colors(scene)
        versions.unsigned(scene)
        scene.render.use_sequencer = True
        scene.render.filepath = path
        bpy.ops.render.render(animation=True, scene=scene.name)
    finally:
        bpy.data.scenes.remove(scene)
    if os.path.isfile(path):
        return path
    # Some versions of Blender add the frame numbers to the name.
    found = glob.glob(glob.escape(os.path.splitext(path)[0]) + '*.mp4')
    if not found:
        raise Refused("The video couldn't be written. Check there's free space on the disk.")
    return found[0]


def picture_size(path):
    with open(path, 'rb') as file:
        head = file.read(24)
    return int.from_bytes(head[16:20], 'big'), int.from_bytes(head[20:24], 'big')
