import { Menu, type MenuItemConstructorOptions, type WebContents } from 'electron';

const SUGGESTIONS = 4;

/** The right-click menu: spelling, cut, copy and paste. */
export function addEditMenu(page: WebContents): void {
  page.on('context-menu', (_event, at) => {
    const items: MenuItemConstructorOptions[] = [];
    if (at.misspelledWord) {
      for (const word of at.dictionarySuggestions.slice(0, SUGGESTIONS))
        items.push({ label: word, click: () => page.replaceMisspelling(word) });
      if (items.length > 0) items.push({ type: 'separator' });
    }
    if (at.isEditable)
      items.push(
        { role: 'cut', enabled: at.editFlags.canCut },
        { role: 'copy', enabled: at.editFlags.canCopy },
        { role: 'paste', enabled: at.editFlags.canPaste },
        { type: 'separator' },
        { role: 'selectAll' },
      );
    else if (at.selectionText.trim() !== '') items.push({ role: 'copy' }, { role: 'selectAll' });
    if (items.length > 0) Menu.buildFromTemplate(items).popup();
  });
}

export function addZoomKeys(page: WebContents): void {
  page.on('before-input-event', (event, { type, key, control, meta, alt }) => {
    if (type !== 'keyDown' || !(control || meta) || alt) return;
    const level = page.getZoomLevel();
    if (key === '=' || key === '+') page.setZoomLevel(Math.min(level + 0.5, 3));
    else if (key === '-') page.setZoomLevel(Math.max(level - 0.5, -2));
    else if (key === '0') page.setZoomLevel(0);
    else return;
    event.preventDefault();
  });
}
