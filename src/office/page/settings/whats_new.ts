export const WHATS_NEW: readonly string[] = [
  'Your office opens: sixteen agents write, research, plan and draw for your business, also on a schedule.',
  '3D Workshop and Library: start from hundreds of designs, change them, slice them and send them to your printer.',
  '3D Studio and Cut files: fill in a form and get files ready to print, cut or post.',
  'My shop: your Etsy and TikTok Shop orders from print to package, and what each sale really earns.',
  'Sell personalized: buyers type their name, you get the print files.',
  'The Business Manager lays a plan on your desk every morning.',
  'Print watch looks at your printer and tells you when a print fails.',
  'Your phone and your other computers can share the office, encrypted.',
];
