/** The changes of this version, for its owner. */
export const WHATS_NEW: readonly string[] = [
  'Your office opens: sixteen agents write, research, plan and draw for your business.',
  'Results can be edited, followed up, and saved as Word, PDF or text.',
  'Tasks can run on a schedule: every day, on weekdays or every week.',
];
