import sharp from 'sharp';

/**
 * Returns a simple picture of a plant on a shelf. Its colors depend on the prompt, so that each request gets a
 * different picture.
 */
export async function drawing(prompt: string, width: number, height: number): Promise<Buffer> {
  const hue = [...prompt].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7);
  const tint = (turn: number, light: number) => `hsl(${(hue + turn) % 360} 55% ${light}%)`;
  const leaf = (angle: number) =>
    `<ellipse cx="50" cy="38" rx="6" ry="20" fill="${tint(120, 32 + angle / 6)}" transform="rotate(${angle} 50 56)"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="${width}" height="${height}" preserveAspectRatio="xMidYMid slice">
    <rect x="-100" y="-100" width="300" height="300" fill="${tint(0, 88)}"/>
    <circle cx="70" cy="28" r="16" fill="${tint(30, 75)}"/>
    <rect x="-100" y="82" width="300" height="120" fill="${tint(200, 45)}"/>
    ${[-60, 60, -30, 30, 0].map(leaf).join('')}
    <path d="M32 56h36l-5 26H37z" fill="${tint(180, 55)}"/><rect x="30" y="53" width="40" height="7" rx="2" fill="${tint(180, 48)}"/>
  </svg>`;
  return sharp(Buffer.from(svg)).png({ palette: true }).toBuffer();
}
