import { isPlainWord } from '#shared/agent/commands/plain-words';

const PLACEHOLDER = /\$\{SKILL_DIR(?::([a-z0-9-]+))?\}/g;

/**
 * Puts the folders of skills into a command, written so that a shell sees one path wherever it
 * stands. `folderOf` gets a skill's name, or nothing for the one that was used last. What has no
 * folder stays as it is, and so does one whose odd name cannot be written safely in its place.
 */
export function expandSkillFolders(
  command: string,
  folderOf: (name: string | undefined) => string | undefined,
  isWindows = process.platform === 'win32',
): string {
  return command.replace(PLACEHOLDER, (written: string, name: string | undefined, at: number) => {
    const folder = folderOf(name);
    if (folder === undefined) return written;
    const before = command.slice(0, at);
    return (isWindows ? forWindows : forShell)(folder, before) ?? written;
  });
}

function forShell(folder: string, before: string): string | undefined {
  if (isPlainWord(folder)) return folder;
  // Within these, quotes begin anew or mean nothing.
  if (/`|\$\(|<</.test(before)) return undefined;
  const quote = openQuote(before);
  if (quote === '"') return folder.replace(/["$\\`]/g, String.raw`\$&`);
  const single = folder.replaceAll("'", String.raw`'\''`);
  return quote ? single : `'${single}'`;
}

function forWindows(folder: string, before: string): string | undefined {
  if (/^[\w.:\\-]+$/.test(folder)) return folder;
  if (/["%!^]/.test(folder)) return undefined;
  return before.split('"').length % 2 === 0 ? folder : `"${folder}"`;
}

/** The quote that a shell is still in after this text. */
function openQuote(text: string): string {
  let quote = '';
  for (let at = 0; at < text.length; at++) {
    const sign = text.charAt(at);
    if (sign === '\\' && quote !== "'") at++;
    else if (quote) quote = sign === quote ? '' : quote;
    else if (sign === '"' || sign === "'") quote = sign;
  }
  return quote;
}
