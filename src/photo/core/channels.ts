import type { Result } from '../../base/core/result.js';

/** Which model the photo AI would use for a maker on this computer, and what it has to download first. */
export interface PhotoPlan {
  task: 'cutout' | 'enlarge';
  /** Whether this version has a model for the task. */
  available: boolean;
  /** Everything is downloaded. */
  ready: boolean;
  /** Megabytes still to download: in total, and for each part. */
  mb: number;
  parts: { label: string; mb: number }[];
  model: string;
  webgpu: boolean;
  cores: number;
  bestCutout: boolean;
  bestEnlarge: boolean;
}

/** A folder that the owner picked; the page never learns its path. */
export interface PickedFolder {
  token: string;
  name: string;
  count: number;
  /** How many photos were left out, because a run takes only so many. */
  more: number;
  /** How many pictures have the wrong format or are too large. */
  unusable: number;
}

interface CutoutRequest {
  background?: 'white' | 'transparent' | 'wood' | 'marble';
  size?: 'etsy_square' | 'etsy_landscape' | 'original';
  shadow?: boolean;
  allowDownload?: boolean;
}

export interface PhotoCalls {
  plan(maker: string, values: Record<string, unknown>): Result<PhotoPlan>;
  pick_folder(): Result<PickedFolder>;
  /** Which photo tools this version has a model for. */
  avail(): Result<{ cutout: boolean; enlarge: boolean }>;
  /**
   * Makes a listing photo from a picture in the Models folder. `notice` tells the owner if the fast model took over.
   */
  cutout(
    picture: string,
    options?: CutoutRequest,
  ): Result<{ path: string; notice?: string }> & { needsDownload?: { mb: number }; notAvailable?: boolean };
  forget_downloads(): Result;
}
