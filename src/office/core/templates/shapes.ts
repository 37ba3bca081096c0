export type RoleRow = [role: string, instructions: string, web: boolean, t3d: boolean];
export type Starter = [id: string, title: string, task: string];
export type Sample = [id: string, title: string, text: string];

export interface BusinessTemplate {
  label: string;
  /** What the agents at the desks "01" to "16" do. */
  agents: Record<string, RoleRow>;
}

/** Everything that one kind of business starts from. */
export interface BusinessContent extends BusinessTemplate {
  /** The team's first tasks, which setup hands out in this order. STARTER adds MINE to the end of each. */
  starter: Starter[];
  /** Finished examples shown before any AI key is connected; "{biz}" is the business's name. */
  samples: Sample[];
}

/** The end of every ready-made task. */
export const MINE =
  ' Use what you know about our business. Make it ready to use as-is, with [brackets] only where a detail is truly unknown.';

/** Agent 13 has this role in every kind of business. */
export const CHIEF_OF_STAFF: RoleRow = [
  'Chief of Staff',
  "Turn the owner's notes and goals into a short list of priorities, each with a deadline and the right teammate. Be realistic and say what can wait.",
  false,
  false,
];
