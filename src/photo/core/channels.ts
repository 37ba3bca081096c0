import type { Result } from '../../base/core/result.js';

/** What the photo AI would do for a maker on this computer, and what it still has to download for it. */
export interface PhotoPlan {
  task: 'cutout' | 'enlarge';
  /** This version has a model for it. */
  available: boolean;
  /** Everything is downloaded. */
  ready: boolean;
  /** Megabytes still to download, in all and by part. */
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
  /** Photos beyond those that one run takes. */
  more: number;
  /** Pictures of other kinds, and those that are too large. */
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
  /** Which photo tools this version can run at all. */
  avail(): Result<{ cutout: boolean; enlarge: boolean }>;
  /** A listing photo of a picture in the Models folder. `notice` tells the owner that the fast model took over. */
  cutout(
    picture: string,
    options?: CutoutRequest,
  ): Result<{ path: string; notice?: string }> & { needsDownload?: { mb: number }; notAvailable?: boolean };
  forget_downloads(): Result;
}
