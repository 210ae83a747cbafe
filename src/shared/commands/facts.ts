import { COMMANDS, IPC_EVENTS, type CommandChannel, type EventChannel } from '#shared/channels';
import { MINUTE, SECOND, type CommandFacts } from '#shared/commands/declare';

const FACTS: ReadonlyMap<string, CommandFacts> = new Map(
  Object.values(COMMANDS)
    .flatMap((group): (CommandFacts & { readonly channel: string })[] => Object.values(group))
    .map((facts) => [facts.channel, facts]),
);

/** What holds for a command beside its contract, as its file says it. */
export function factsOf(channel: CommandChannel): CommandFacts {
  return FACTS.get(channel) ?? {};
}

export function clientTimeoutFor(channel: CommandChannel): number {
  const { timeLimit, needs } = factsOf(channel);
  return timeLimit ?? (needs === 'model' ? 3 * MINUTE : 30 * SECOND);
}

export function slowWarningThresholdFor(channel: CommandChannel): number {
  const { slowAfter, needs } = factsOf(channel);
  return slowAfter ?? (needs === 'model' ? 2 * MINUTE : 2 * SECOND);
}

/**
 * The event that shows that a command is still at work. One that carries an `operationId` counts
 * only for the command that was sent with it.
 */
export function keepAliveEventOf(channel: CommandChannel): EventChannel | undefined {
  const { keptAliveBy } = factsOf(channel);
  return Object.values(IPC_EVENTS).find((event) => event === keptAliveBy?.channel);
}
