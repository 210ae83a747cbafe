export type Platform = 'mac' | 'windows' | 'linux';

/** The operating system that a user agent text speaks of, by default the window's own. */
export function detectPlatform(userAgent = globalThis.navigator?.userAgent ?? ''): Platform {
  if (/mac|iphone|ipad/i.test(userAgent)) return 'mac';
  return /windows/i.test(userAgent) ? 'windows' : 'linux';
}

const revealLabels: Record<Platform, string> = {
  mac: 'Reveal in Finder',
  windows: 'Reveal in File Explorer',
  linux: 'Open Containing Folder',
};

/** What the system calls showing a file in its file manager. */
export function revealInFolderLabel(platform = detectPlatform()): string {
  return revealLabels[platform];
}

/** Writes a chord such as "mod+X" the way the system does: Ctrl+X or ⌘X. */
export function formatShortcutLabel(chord: string, platform = detectPlatform()): string {
  if (platform !== 'mac') return chord.replace(/mod\+/gi, 'Ctrl+').replace(/alt\+/gi, 'Alt+');
  return chord
    .replace(/mod\+/gi, '⌘')
    .replace(/shift\+/gi, '⇧')
    .replace(/alt\+/gi, '⌥')
    .replaceAll('Backspace', '⌫');
}

/** Whether the event holds the system's main modifier, Cmd or Ctrl, and not the other one. */
export function isPrimaryModifier(
  event: { readonly ctrlKey: boolean; readonly metaKey: boolean },
  platform = detectPlatform(),
): boolean {
  return platform === 'mac' ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
}
