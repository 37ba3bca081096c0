import { call, event } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';

export type PhotoLook = 'studio' | 'white' | 'dark';

export interface PhotoRequest {
  /** The model's project file. */
  blend: string;
  kind: 'photos' | 'spin';
  look: PhotoLook;
}

export interface PhotoAnswer {
  kind: 'photos' | 'spin';
  look: PhotoLook;
  /** The three photos, or the one video. */
  files: string[];
  /** The video's first frame. */
  poster?: string | null;
  dir: string;
}

export const PHOTOS_3D = {
  photos: call<(request: PhotoRequest) => Result<PhotoAnswer>>('3d:photos'),
  photosStop: call<() => Result<{ running: boolean }>>('3d:photos-stop'),
  /** `pct` is missing while the engine is being set up. */
  onPhoto: event<{ blend: string; text: string; pct?: number }>('3d:photo-progress'),
};
