import { cutTo, privateText } from './clean.js';

const INSTRUCTIONS =
  'You research facts on the web for a small business. Answer in plain text, under 250 words: the key facts, numbers, prices, dates and names that help with the request, most useful first. Say when something is uncertain or differs by region. No preamble.';

/** The standing instructions of every lookup, with a caller's own rules after them. */
export function instructionsOf(extra?: string): string {
  return extra ? `${INSTRUCTIONS} ${extra}` : INSTRUCTIONS;
}

/** The question as it is sent: without private details, and with the kind of business it is for. */
export function inputOf(question: string, context = '', most = 300): string {
  const asked = cutTo(privateText(question), most);
  const about = cutTo(privateText(context), 80);
  return about ? `For a ${about}: ${asked}` : asked;
}
