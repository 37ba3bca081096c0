import { session, type Session } from 'electron';

/** Lets pages write to the clipboard, and use the camera if the rule allows it. Everything else is refused. */
export function permitPages(rule: (pageUrl: string, video: boolean, audio: boolean) => boolean): void {
  const camera = (url: string, kinds: string[]): boolean => {
    try {
      return rule(url, kinds.includes('video'), kinds.includes('audio'));
    } catch {
      return false;
    }
  };
  session.defaultSession.setPermissionRequestHandler((_page, permission, answer, details) => {
    const kinds = 'mediaTypes' in details ? (details.mediaTypes ?? []) : [];
    answer(
      permission === 'clipboard-sanitized-write' ||
        (permission === 'media' && camera(details.requestingUrl, kinds)),
    );
  });
  session.defaultSession.setPermissionCheckHandler(
    (_page, permission, _origin, { requestingUrl = '', mediaType = '' }) =>
      permission === 'clipboard-sanitized-write' ||
      (permission === 'media' && camera(requestingUrl, [mediaType])),
  );
}

export function permitNothing(of: Session): void {
  of.setPermissionRequestHandler((_page, _permission, answer) => answer(false));
  of.setPermissionCheckHandler(() => false);
}
