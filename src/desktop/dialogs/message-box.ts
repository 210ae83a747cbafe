import type { MessageBoxOptions } from '../desktop';
import type { Panel } from '../host-context';
import { type MessageBoxSetup, readFromMessageBox } from './dialog-messages';

export function messageBoxSetup(options: MessageBoxOptions): MessageBoxSetup {
  return {
    kind: 'message',
    symbol: options.kind ?? 'info',
    message: options.message,
    detail: options.detail ?? '',
    buttons: options.buttons,
    defaultButton: options.defaultButton ?? 0,
    // Leaving a question unanswered must never say yes to it.
    cancelButton: options.cancelButton ?? options.buttons.length - 1,
    checkbox: options.checkbox ?? '',
  };
}

/**
 * A size that the text fits into on most systems; where letters are wider, it scrolls. The box has
 * its size from the start, so it never jumps.
 */
export function messageBoxSize(setup: MessageBoxSetup): { width: number; height: number } {
  const detail = setup.detail ? 6 + 19 * lineCount(setup.detail, 50) : 0;
  const checkbox = setup.checkbox ? 34 : 0;
  const height = 94 + 21 * lineCount(setup.message, 42) + detail + checkbox;
  return { width: 460, height: Math.min(height, 560) };
}

function lineCount(text: string, lettersPerLine: number): number {
  return text
    .split('\n')
    .reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / lettersPerLine)), 0);
}

/** Waits for the user's answer. Closing the box answers with its cancel button. */
export function runMessageBox(
  panel: Panel,
  { buttons, cancelButton }: MessageBoxSetup,
): Promise<{ button: number; checked: boolean }> {
  const { promise, resolve: finish } = Promise.withResolvers<{
    button: number;
    checked: boolean;
  }>();
  panel.onMessage((message) => {
    const answer = readFromMessageBox(message);
    if (answer && answer.button in buttons) finish(answer);
  });
  panel.onClosed(() => finish({ button: cancelButton, checked: false }));
  return promise;
}
