import type { CommandChannel, EventChannel } from '#shared/channels';
import type { EventPayload } from '#shared/events';

import type { WindowBridge } from './window-bridge';

/** Answers a command, whatever it takes. */
interface Answer {
  answer(payload: unknown): unknown;
}

/** Gives the page of a test a bridge to a main process that the test itself plays. */
export function installFakeBridge() {
  const answers = new Map<CommandChannel, Answer['answer']>([
    // Screens of all kinds read them along with their own records.
    ['knowledge:list', () => ({ ok: true, data: [] })],
    ['apps:list', () => ({ ok: true, data: [] })],
    ['task:workAtRisk', () => ({ ok: true, data: { files: 0, commits: 0 } })],
  ]);
  const listeners = new Map<EventChannel, Set<(event: object) => void>>();
  const sent: [channel: CommandChannel, payload: unknown][] = [];
  // Nobody answers a question with nothing: what a test has no answer to is refused.
  const refuse = (channel: CommandChannel) => ({
    ok: false,
    error: { code: 'HANDLER_ERROR', message: `The test has no answer to ${channel}.` },
  });

  const bridge = {
    async invoke(channel: CommandChannel, payload: unknown) {
      sent.push([channel, payload]);
      return answers.get(channel)?.(payload) ?? refuse(channel);
    },
    on(channel: EventChannel, listener: (event: object) => void) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => void all.delete(listener);
    },
    writeClipboard: async () => false,
    pathOf: async ({ name }: File) => `/files/${name}`,
  };
  globalThis.orvane = bridge as unknown as WindowBridge;

  return {
    /** Everything that the page sent, in order. */
    sent,
    payloadsOf: (channel: CommandChannel) =>
      sent.filter(([name]) => name === channel).map(([, payload]) => payload),
    /** Answers a command from now on with what `answer` returns, as it stands. */
    reply: (channel: CommandChannel, answer: Answer['answer']) => void answers.set(channel, answer),
    /** Does commands that answer nothing. */
    accept(...channels: CommandChannel[]): void {
      for (const channel of channels) answers.set(channel, () => ({ ok: true }));
    },
    /** Answers a command with data, or refuses it when `answer` throws. */
    answer(channel: CommandChannel, answer: Answer['answer']): void {
      answers.set(channel, async (payload) => {
        try {
          return { ok: true, data: await answer(payload) };
        } catch (error) {
          return { ok: false, error: { code: 'HANDLER_ERROR', message: Object(error).message } };
        }
      });
    },
    tell<Channel extends EventChannel>(channel: Channel, payload: EventPayload<Channel>): void {
      for (const listener of listeners.get(channel) ?? []) listener({ channel, payload });
    },
    listenersOf: (channel: EventChannel) => listeners.get(channel)?.size ?? 0,
    remove: () => void (globalThis.orvane = undefined),
  };
}
