import { type Notice, PANEL_EVENT } from '#shared/bridge-messages';

type Receiver = (message: unknown) => void;

/** What a page drawn by the desktop itself sees of the main process. */
export function createPanel(tell: (notice: Notice) => void) {
  let receiver: Receiver | undefined;
  const early: unknown[] = [];
  addEventListener(PANEL_EVENT, (event) => {
    if (!(event instanceof CustomEvent)) return;
    if (receiver) receiver(event.detail);
    else early.push(event.detail);
  });
  return {
    send: (message: unknown) => tell({ message }),
    set onMessage(listener: Receiver) {
      receiver = listener;
      early.splice(0).forEach(listener);
    },
  };
}
