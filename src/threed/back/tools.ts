import { TRIPO_PRICE } from '../core/tripo_price.js';

/** The views that `look` can render. */
export const VIEWS = ['iso', 'front', 'back', 'side', 'left', 'top', 'below'] as const;

interface Field {
  type: 'string' | 'number' | 'array';
  description: string;
  enum?: readonly string[];
  items?: { type: 'number' };
}

/** A tool, as it is described to the AI. Each chat converts this to its own format. */
export interface Tool {
  name: string;
  description: string;
  parameters: { type: 'object'; properties: Record<string, Field>; required: string[] };
}

const RUN: Tool = {
  name: 'run_blender_code',
  description:
    'Runs one build step in the live scene and answers what it printed, any error, and a summary of the scene. A step that fails changes nothing. The owner sees the model change after each step.',
  parameters: {
    type: 'object',
    properties: {
      step: {
        type: 'string',
        description: 'A short label of the step for the owner, such as "Body shell with rounded edges".',
      },
      code: { type: 'string', description: 'Python, with the building kit, bpy, bmesh and mathutils.' },
    },
    required: ['step', 'code'],
  },
};

const LOOK: Tool = {
  name: 'look',
  description: 'Renders the model as it is now and shows you the picture, so that you can check your work.',
  parameters: {
    type: 'object',
    properties: { view: { type: 'string', description: 'Where to look from.', enum: VIEWS } },
    required: ['view'],
  },
};

const SCULPT: Tool = {
  name: 'generate_detailed_mesh',
  description: `Lets an AI 3D generator sculpt a detailed, textured mesh from a description. Takes 1 to 3 minutes and costs the owner about ${TRIPO_PRICE}. The mesh comes in as one object, scaled so that its longest side is size_mm, centered on the x and y of location with its bottom at its z.`,
  parameters: {
    type: 'object',
    properties: {
      prompt: {
        type: 'string',
        description:
          'The object alone: its shape, style, pose, colors and materials. No background and no scene.',
      },
      name: { type: 'string', description: "The object's name." },
      size_mm: { type: 'number', description: 'Its longest side in mm.' },
      location: {
        type: 'array',
        items: { type: 'number' },
        description: '[x, y, z] in mm; [0, 0, 0] when left out.',
      },
      detail: {
        type: 'string',
        enum: ['standard', 'detailed'],
        description: '"detailed" takes longer and gives finer geometry.',
      },
    },
    required: ['prompt', 'name', 'size_mm'],
  },
};

const FINISH: Tool = {
  name: 'finish',
  description:
    'Call this when the model is complete and you have looked at it. Pelmora then saves the .blend, .stl and .glb files.',
  parameters: {
    type: 'object',
    properties: {
      summary: {
        type: 'string',
        description:
          'A short plain-text summary for the owner: what was built, its size in mm, the main parts, print notes.',
      },
    },
    required: ['summary'],
  },
};

/** Returns the tools for the AI. `tripo` means that the owner has a key for Tripo, which sculpts detailed parts. */
export function tools(tripo: boolean): Tool[] {
  return tripo ? [RUN, LOOK, SCULPT, FINISH] : [RUN, LOOK, FINISH];
}
