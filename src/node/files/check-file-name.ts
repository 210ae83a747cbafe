/** Answers the name of a file or folder if this system takes it, and else fails with the reason. */
export function checkFileName(name: string, platform: NodeJS.Platform = process.platform): string {
  const forbidden = platform === 'win32' ? /[<>:"/\\|?*\0]/ : /[/\0]/;
  const [character] = forbidden.exec(name) ?? [];
  if (character) throw new Error(`A name cannot hold "${character}".`);
  if (name === '' || name === '.' || name === '..') throw new Error('Type a name.');
  return name;
}
