import type { Measures, ModelFiles } from '../../models/core/model.js';
import type { SliceNeed } from './needs.js';

export interface Printable {
  /** Why the model won't print well when Pelmora slices it. */
  needs: SliceNeed[];
  /** By how much the model is too large for the printer, as in "59 mm too wide". Empty when it fits. */
  over: string;
  /** The model's loose pieces reach beyond the plate, but fit once they are laid out anew. */
  spread?: boolean;
}

export type SavedModel = Partial<Pick<ModelFiles, 'stl' | 'plates'> & Measures>;

/** Everything that keeps a saved model from being printed as it is, in one line. Empty when nothing does. */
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
