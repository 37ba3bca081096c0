import { CHIEF } from '../desks.js';
import { MINE, type BusinessTemplate } from '../templates/shapes.js';

export interface ReadyTask {
  /** Two to six words on a button. */
  title: string;
  text: string;
  /** The owner pastes something at the end of the text before sending. */
  needsInput?: boolean;
}

/** One business's tasks by desk, in the order of their buttons. */
export type Tasks = Record<string, ReadyTask[]>;

/**
 * Makes a ready-made task. A text that begins with "Research", "Find" or "Check whether" starts a web look-up,
 * which costs the owner money.
 */
export function task(title: string, text: string): ReadyTask {
  return { title, text: text + MINE };
}

/**
 * Begins the part of a task's text that asks for notes to the owner. Answers are split at the line "For you:",
 * so customers never get these notes.
 */
export const FOR_OWNER = 'At the end, after a line "For you:",';

/** Makes a ready-made task that needs the owner's own text. `what` completes "Paste ... below:". */
export function paste(title: string, what: string, text: string): ReadyTask {
  return { title, text: `${text}${MINE}\n\nPaste ${what} below:\n`, needsInput: true };
}

/**
 * Whether the owner's text is still missing in a task made by paste(). The answer would be useless, but would
 * cost money.
 */
export const isUnfilled = (task: string): boolean => /\n\nPaste [^\n]+ below:\s*$/.test(task);

export function reviews(r: {
  /** What is reviewed, as in "a good review of our work". */
  thing: string;
  /** Where such reviews are left. */
  sites: string;
  who: string;
  askOn: string;
  when: string;
}): ReadyTask[] {
  return [
    paste(
      'Reply to a good review',
      'the review',
      `Write a public reply to the good review of ${r.thing} below, left on ${r.sites}. Thank the ${r.who} by first name, pick up one detail they praised and stay under 60 words.`,
    ),
    paste(
      'Handle a bad review',
      'the review',
      `Answer the bad review of ${r.thing} below in two pieces. First, a calm public reply for ${r.sites}, under 80 words: own what is fair, share no private details and invite them to talk. Second, a private message to the ${r.who} with one concrete way to put it right.`,
    ),
    task(
      'Ask for a review',
      `Write a short text message and a short email that ask a happy ${r.who} to review us on ${r.askOn}, to send ${r.when}. Put [review link] where the link goes and offer nothing in return.`,
    ),
  ];
}

/**
 * Lists the other agents. An agent knows only their own role, so a task about sharing out work has to name the
 * others.
 */
function teammates({ agents }: BusinessTemplate): string {
  const others = Object.keys(agents)
    .sort()
    .filter((id) => id !== CHIEF);
  return ` The agents on our team: ${others.map((id) => agents[id]![0]).join(', ')}.`;
}

export function cos(c: {
  team: BusinessTemplate;
  metrics: string;
  example: string;
  more: string;
}): ReadyTask[] {
  const team = teammates(c.team);
  return [
    paste(
      'Plan my day',
      "today's list",
      'Turn the list below into a plan for today. Start with the three things that matter most, put the rest in a realistic order with rough times, say which agent can take what off my hands, and name what can wait.' +
        team,
    ),
    task(
      'Weekly review template',
      `Make a weekly review that I can fill in within 15 minutes: our numbers (${c.metrics}), what went well, what got stuck, one thing to fix and the three priorities for next week.`,
    ),
    paste(
      '30-day plan for a goal',
      'the goal',
      `Make a 30-day plan for the goal below. Split it into weekly steps and give each step to the right agent on our team, for example ${c.example}. End each week with one sign that tells us we are on track.${team}`,
    ),
    task(
      'Five growth moves this month',
      `Suggest five moves that could bring us ${c.more} this month, the most promising first. For each, say why it suits us and what it takes, then write it as a task that I can hand to one of our agents, named by role.${team}`,
    ),
  ];
}

export function replyEmail(from: string): ReadyTask {
  return paste(
    'Reply to an email',
    'the email',
    `Write a reply to the email below from ${from}. Answer every question in it, keep it short and end with one clear next step.`,
  );
}

export function etsyTags(): ReadyTask {
  return paste(
    'Etsy title and 13 tags',
    'the product details',
    'For the product below, write an Etsy title of under 140 characters that starts with the words buyers search for, exactly 13 tags of at most 20 characters each, and two alternative titles. Give the character count of every title, and repeat no tag.',
  );
}
