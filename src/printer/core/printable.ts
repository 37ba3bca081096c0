import type { Measures, ModelFiles } from '../../models/core/model.js';
import type { SliceNeed } from './needs.js';

/** Whether something can be printed as it is. */
export interface Printable {
  /** What it needs that slicing here doesn't do. */
  needs: SliceNeed[];
  /** By how much it is too large for the owner's printer: "59 mm too wide", or nothing. */
  over: string;
  /** Its loose things fit, but not as they lie. */
  spread?: boolean;
}

export type SavedModel = Partial<Pick<ModelFiles, 'stl' | 'plates'> & Measures>;

/** What keeps a saved model from being printed as it is, for a line of facts; empty when nothing does. */
export function printTrouble({ inTheAir = [] }: SavedModel, { needs, over }: Printable): string {
  const words: Record<SliceNeed, string> = {
    thickness: "no thickness yet, so it can't be printed",
    hold: `not ready to print: ${inTheAir.join(', ') || 'part of it'} would begin in the air`,
    vase_mode: 'needs vase mode in your slicer',
    solid_infill: 'needs solid infill in your slicer',
  };
  return [...needs.map((need) => words[need]), over && `${over} for your printer`]
    .filter(Boolean)
    .join(' · ');
}
