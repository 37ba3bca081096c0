interface WebLink {
  url: string;
  /** The host without "www.". */
  domain: string;
}

/** Returns a link if it is safe to show and to open, else null. */
export function cleanUrl(link: unknown): WebLink | null {
  if (typeof link !== 'string' || !link || link.length > 2048 || !URL.canParse(link.trim())) return null;
  const { protocol, username, password, hostname, href } = new URL(link.trim());
  if (!['https:', 'http:'].includes(protocol) || username || password) return null;
  if (hostname.length > 253 || !/^[a-z0-9-][a-z0-9.-]*\.[a-z0-9.-]*[a-z0-9-]$/.test(hostname)) return null;
  if (/^[\d.]+$/.test(hostname)) return null;
  return { url: href, domain: hostname.replace(/^www\./, '') };
}
