import type { z } from 'zod';

// What a file of `src/shared/channels` is made of.

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
/** A model on the user's own machine may be silent this long. */
export const LOCAL_MODEL = 10 * MINUTE;

/** What holds for a command beside its contract. All times are in milliseconds. */
export interface CommandFacts {
  /** The channel's name, where it is not `group:operation`. */
  readonly channel?: string;
  /**
   * An `agent` command is refused until an AI agent is configured. So is a `model` command, which
   * also answers only after an AI model has.
   */
  readonly needs?: 'agent' | 'model';
  /** How long a window waits for the answer. Work that outlasts it goes on without the window. */
  readonly timeLimit?: number;
  /** An event that shows that the command is still at work: each gives it its whole time again. */
  readonly keptAliveBy?: { readonly channel: string };
  /** The log mentions calls that take this long. */
  readonly slowAfter?: number;
  /** The most calls in any 60 seconds, of all windows together. */
  readonly callsPerMinute?: number;
  /** A call that fails gives its place back, so that the user can try again at once. */
  readonly refundable?: true;
}

type Channel<Group extends string, Key, Facts> = Facts extends { readonly channel: infer Spelled }
  ? Spelled
  : Key extends string
    ? `${Group}:${Key}`
    : never;

/** Names a group's commands, each with what holds for it. */
export function commandGroup<
  const Group extends string,
  const Facts extends Readonly<Record<string, CommandFacts>>,
>(
  group: Group,
  facts: Facts,
): {
  readonly [Key in keyof Facts]: { readonly channel: Channel<Group, Key, Facts[Key]> };
} {
  const named = Object.entries(facts).map(([key, fact]) => [
    key,
    { channel: `${group}:${key}`, ...fact },
  ]);
  return Object.fromEntries(named);
}

/** What a command takes and answers. The answer exists as a type only. */
export interface CommandContract<Schema extends z.ZodType | undefined, Answer> {
  /** Makes the schema of the input. It runs on the first call: a start pays for no schema. */
  readonly input?: () => Schema;
  readonly answer?: Answer;
}

/** Declares a command without input: `answers<Settings>()`. */
export function answers<Answer>(): CommandContract<undefined, Answer> {
  return {};
}

/** Declares a command with checked input: `takes(() => schema).answers<Settings>()`. */
export function takes<Schema extends z.ZodType>(input: () => Schema) {
  return { answers: <Answer>(): CommandContract<Schema, Answer> => ({ input }) };
}

/** Declares a command that is answered outside the routes, where it reads any input itself. */
export function answeredDirectly<Answer>(): CommandContract<z.ZodType, Answer> {
  return {};
}

/** What an event carries. It exists as a type only. */
export interface EventContract<Payload> {
  readonly payload?: Payload;
}

/** Declares an event: `carries<Task>()`. */
export function carries<Payload>(): EventContract<Payload> {
  return {};
}

/** `taskUpdated` becomes `event:task-updated`. */
export type EventName<Key> = Key extends string ? `event:${Kebab<Key>}` : never;
type Kebab<Text extends string> = Text extends `${infer First}${infer Rest}`
  ? `${First extends Lowercase<First> ? First : `-${Lowercase<First>}`}${Kebab<Rest>}`
  : Text;

/** Names the events that belong to a group. */
export function eventGroup<Events extends Readonly<Record<string, EventContract<unknown>>>>(
  events: Events,
): { readonly [Key in keyof Events]: Events[Key] & { readonly channel: EventName<Key> } } {
  const named = Object.entries(events).map(([key, event]) => [
    key,
    { ...event, channel: `event:${key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}` },
  ]);
  return Object.fromEntries(named);
}
