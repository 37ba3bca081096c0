/**
 * How agents mark words: **now**, __now__ and *now*. A star may as well belong to a size (60*40*20), a power (2**3) or
 * files (*.stl), and underscores to a name in code or a line to write on.
 */
export const STARS = /(?<![\w)])\*\*(?!\s)([^*]+)\*\*/g;
export const UNDERSCORES = /(?<![\w`])__(?!\s)([^_]+)__(?![\w(`])/g;
export const ONE_STAR = /(?<![\p{L}\p{N}*)])\*(?!\s)([^*]+)(?<!\s)\*(?!\.?[\p{L}\p{N}])/gu;
