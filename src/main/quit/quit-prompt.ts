import { IPC_EVENTS, type EventChannel } from '#shared/channels';
import type { QuitAnswer, QuitPromptRequest } from '#shared/quit-prompt';

import { desktop } from '../../desktop/desktop';
import { focusMainWindow, mainWindow } from '../window/main-window';

/** Sends an event to the main window alone, and answers whether there was one to receive it. */
function sendToMainRenderer(channel: EventChannel, payload: object): boolean {
  const window = mainWindow();
  if (!window) return false;
  window.send(channel, { channel, payload, timestamp: new Date().toISOString() });
  return true;
}

/** Asks in the main window, which comes to the front for it. */
export function askInMainWindow(request: QuitPromptRequest): boolean {
  focusMainWindow();
  return sendToMainRenderer(IPC_EVENTS.quitRequested, request);
}

export function withdrawFromMainWindow(id: string): void {
  sendToMainRenderer(IPC_EVENTS.quitPromptDismissed, { id });
}

/** Asks with the system's message box, for when the main window cannot. */
export async function showNativeQuitPrompt(request: QuitPromptRequest): Promise<QuitAnswer> {
  const parent = mainWindow();
  const { button, checked } = await desktop().dialogs.message(
    {
      kind: 'question',
      title: 'Orvane',
      message: request.title,
      detail: [request.message, ...request.activity.map((line) => `• ${line}`)].join('\n'),
      buttons: [request.confirmText, request.cancelText],
      defaultButton: 0,
      cancelButton: 1,
      checkbox: "Don't ask again",
    },
    parent?.visible ? parent : undefined,
  );
  const quit = button === 0;
  return { quit, dontAskAgain: quit && checked };
}
