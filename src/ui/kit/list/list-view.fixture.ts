/**
 * Gives the virtual lists of a test a height, as the page of the tests lays nothing out. The
 * returned function takes it back.
 */
export function layOutLists(height = 400): () => void {
  const { ResizeObserver } = globalThis;
  Object.defineProperty(HTMLElement.prototype, 'clientHeight', {
    configurable: true,
    get: () => height,
  });
  globalThis.ResizeObserver = class {
    constructor(private readonly report: ResizeObserverCallback) {}
    observe = () => this.report([], this);
    unobserve = () => undefined;
    disconnect = () => undefined;
  };
  return () => {
    Reflect.deleteProperty(HTMLElement.prototype, 'clientHeight');
    globalThis.ResizeObserver = ResizeObserver;
  };
}
