/* oxlint-disable no-console -- Whoever reviews the screens sees there what they listen to. */
import type { CommandChannel, EventChannel } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';

import type { CommandReply, WindowBridge } from '../window-bridge';
import type { SimulatedAnswers } from './answers';

/**
 * Takes the place of the main process where the screens are opened in an ordinary browser, for
 * design and review.
 */
export class BrowserSimulationBridge implements WindowBridge {
  readonly _isMock = true;
  readonly channels = { invoke: [], events: [] } as const;
  /** Loaded with the first command: no window of the desktop needs them. */
  private answers: Promise<SimulatedAnswers> | undefined;

  constructor(private readonly now = Date.now()) {}

  readonly invoke = async <Channel extends CommandChannel>(
    channel: Channel,
    payload?: unknown,
  ): Promise<CommandReply<AnswerOf<Channel>>> => {
    this.answers ??= import('./answers').then((file) => file.simulatedAnswers(this.now));
    const answer = (await this.answers)[channel];
    if (answer) return { ok: true, data: answer(payload) };
    const message = 'This works in the desktop application, not in a browser.';
    return { ok: false, error: { code: 'SIMULATION', message } };
  };

  /** No event is ever delivered. */
  readonly on = (channel: EventChannel): (() => void) => {
    console.log(`[IPC Sim] on: ${channel}`);
    return () => console.log(`[IPC Sim] off: ${channel}`);
  };

  readonly pathOf = async (): Promise<string> => '';

  readonly writeClipboard = async (text: string): Promise<boolean> => {
    try {
      await navigator.clipboard.writeText(text);
      return true;
    } catch {
      return false;
    }
  };
}

/** Gives the page a simulation where it has no bridge to a main process. */
export function simulateMissingBridge(): void {
  if (globalThis.orvane) return;
  console.warn('Orvane IPC Bridge not detected. Initializing browser simulation mode.');
  globalThis.orvane = new BrowserSimulationBridge();
}
