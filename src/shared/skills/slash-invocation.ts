const INVOCATION = /^\s*\/([a-z0-9]+(?:-[a-z0-9]+)*)(?:\s+([^]*))?$/;
const MAX_NAME_CHARS = 64;
const WORD = /"[^"]*"|'[^']*'|\S+/g;

/** Reads a text like "/code-review src/app": the call of a skill by its name. */
export function parseSlashInvocation(text: string): { name: string; args: string } | null {
  const [, name = '', args = ''] = INVOCATION.exec(text) ?? [];
  return name && name.length <= MAX_NAME_CHARS ? { name, args: args.trim() } : null;
}

/** Puts what followed a skill's name into its instructions, or behind them when they name no place. */
export function substituteSkillArguments(body: string, args: string): string {
  const words = (args.match(WORD) ?? []).map((word) => word.replace(/^["']|["']$/g, ''));
  let isPlaced = false;
  const place = (value: string) => {
    isPlaced = true;
    return value;
  };
  const filled = body
    .replace(/\$ARGUMENTS(?!\w)/g, () => place(args))
    .replace(/\$([1-9])(?!\w)/g, (_, position) => place(words[Number(position) - 1] ?? ''));
  return isPlaced || !args ? filled : `${body.trimEnd()}\n\nARGUMENTS: ${args}\n`;
}
