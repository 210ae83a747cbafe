import { type Notice, NOTICE_FUNCTION } from '#shared/bridge-messages';

/** Takes the function that reaches the main process, so that the page never finds it. */
export function takeNoticeBinding(): (notice: Notice) => void {
  const send: unknown = Reflect.get(globalThis, NOTICE_FUNCTION);
  Reflect.deleteProperty(globalThis, NOTICE_FUNCTION);
  return (notice) => {
    if (typeof send === 'function') send(JSON.stringify(notice));
  };
}
