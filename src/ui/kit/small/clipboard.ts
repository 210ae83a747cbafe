import '../../services/window-bridge';

/** The ways to the clipboard, in the order in which they are tried. */
const ways: readonly ((text: string, html?: string) => Promise<boolean> | boolean)[] = [
  (text, html) => globalThis.orvane?.writeClipboard(text, html) ?? false,
  async (text) => {
    if (!globalThis.isSecureContext || !navigator.clipboard) return false;
    await navigator.clipboard.writeText(text);
    return true;
  },
  copyThroughField,
];

/**
 * Resolves with whether the text reached the clipboard. Never fails. With `html`, programs that show a
 * look, such as those for mail, paste that.
 */
export async function copyToClipboard(text: string, html?: string): Promise<boolean> {
  for (const write of ways) {
    try {
      if (await write(text, html)) return true;
    } catch {
      // The next way may work.
    }
  }
  return false;
}

/** Selects the text in a field out of sight and runs the page's own copy command. */
function copyThroughField(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; top: 0; left: -9999px';
  document.body.append(field);
  try {
    field.focus();
    field.select();
    return document.execCommand('copy');
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus();
  }
}
