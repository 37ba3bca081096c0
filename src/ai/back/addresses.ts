const DEFAULTS = {
  anthropic: 'https://api.anthropic.com',
  openai: 'https://api.openai.com',
  gemini: 'https://generativelanguage.googleapis.com/v1beta/openai',
  geminiNative: 'https://generativelanguage.googleapis.com/v1beta',
  grok: 'https://api.x.ai/v1',
  deepseek: 'https://api.deepseek.com',
  perplexity: 'https://api.perplexity.ai',
  researchGemini: 'https://generativelanguage.googleapis.com/v1beta',
  tripo: 'https://openapi.tripo3d.ai',
  meshy: 'https://api.meshy.ai',
};

type AddressName = keyof typeof DEFAULTS;

const VARIABLES: Record<AddressName, string> = {
  anthropic: 'PLM_ANTHROPIC',
  openai: 'PLM_OPENAI',
  gemini: 'PLM_GEMINI',
  geminiNative: 'PLM_GEMINI_NATIVE',
  grok: 'PLM_GROK',
  deepseek: 'PLM_DEEPSEEK',
  perplexity: 'PLM_PERPLEXITY',
  researchGemini: 'PLM_RESEARCH_GEMINI',
  tripo: 'PLM_TRIPO',
  meshy: 'PLM_MESHY',
};

// An owner's copy must never send a key where a variable of the environment says, so this stays off until the
// shell knows that the build is not an installed one.
let packaged = true;

export const isPackaged = () => packaged;

export function setPackaged(value: boolean): void {
  packaged = value;
}

/** The base address of a provider's API. Asked at every request. */
export function base(name: AddressName): string {
  return (!packaged && process.env[VARIABLES[name]]) || DEFAULTS[name];
}
