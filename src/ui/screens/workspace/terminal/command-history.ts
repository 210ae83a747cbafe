const MOST_COMMANDS = 100;

/** The commands of a terminal panel, and where the user is while going through them. */
export class CommandHistory {
  private readonly commands: string[] = [];
  private position: number | undefined;
  /** What stood in the line before. */
  private typed = '';

  add(command: string): void {
    if (this.commands.at(-1) !== command) this.commands.push(command);
    if (this.commands.length > MOST_COMMANDS) this.commands.shift();
    this.leave();
  }

  /** The command before the one that is shown; nothing when there is none at all. */
  older(typed: string): string | undefined {
    if (this.commands.length === 0) return undefined;
    if (this.position === undefined) this.typed = typed;
    this.position = Math.max(0, (this.position ?? this.commands.length) - 1);
    return this.commands[this.position];
  }

  /** The command after the one that is shown, and at last what was typed; nothing when not browsing. */
  newer(): string | undefined {
    if (this.position === undefined) return undefined;
    const next = this.commands[++this.position];
    if (next !== undefined) return next;
    this.leave();
    return this.typed;
  }

  leave(): void {
    this.position = undefined;
  }
}
