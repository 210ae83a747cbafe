/** The part of the package that the host uses. */
declare module 'x11' {
  export interface XEvent {
    readonly name: string;
    /** The window that it is about. */
    readonly wid: number;
    /**
     * Optional, like the fields below, because each kind of event brings its own: a changed
     * property has an atom, a pressed key a keycode.
     */
    readonly atom?: number;
    readonly keycode?: number;
    /** The modifiers that are held. */
    readonly buttons?: number;
    readonly width?: number;
  }

  /** A callback that answers true has dealt with the error. */
  type Answer<Value> = (error: Error | null | undefined, value: Value) => boolean | void;

  export interface XClient {
    on(name: 'event', listener: (event: XEvent) => void): void;
    /**
     * An error that no answer has dealt with arrives here. The client is a Node event emitter, so
     * without a listener for 'error' it would throw.
     */
    on(name: 'error' | 'end', listener: () => void): void;
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    /**
     * A new event mask replaces the one this client had on the window, so it must name everything
     * still wanted.
     */
    ChangeWindowAttributes(
      window: number,
      values: { readonly eventMask?: number; readonly backgroundPixel?: number },
      answer?: Answer<void>,
    ): void;
    /**
     * The client picks the ids of its windows itself, so this comes before `CreateWindow`.
     */
    AllocID(): number;
    /** Depth, class and visual are those of the parent. */
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: 0,
      depth: 0,
      kind: 0,
      visual: 0,
      values: { readonly backgroundPixel: number },
    ): void;
    /**
     * A created window stays invisible until it is mapped.
     */
    MapWindow(window: number): void;
    GetGeometry(window: number, answer: Answer<{ readonly width: number }>): void;
    /** What is on the screen, for tests. */
    GetImage(
      format: 2,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<{ readonly data: Buffer }>,
    ): void;
    QueryTree(window: number, answer: Answer<{ readonly children: readonly number[] }>): void;
    DestroyWindow(window: number): void;
    /**
     * Offset and length count units of four bytes: a length of 10 reads up to 40 bytes.
     */
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: 0,
      offset: number,
      length: number,
      answer: Answer<{ readonly data: Buffer }>,
    ): void;
    ChangeProperty(
      mode: 0,
      window: number,
      name: number,
      type: number,
      bits: 8,
      data: Buffer,
    ): void;
    /**
     * The count includes both ends: keycodes 8 to 255 are 255 - 8 + 1 = 248. The first inner list
     * belongs to `first`.
     */
    GetKeyboardMapping(first: number, count: number, answer: Answer<readonly number[][]>): void;
    /**
     * The modifiers must match exactly, so a held Num Lock or Caps Lock needs a grab of its own.
     */
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      key: number,
      pointerMode: 1,
      keyboardMode: 1,
      answer: Answer<void>,
    ): void;
    /**
     * Key and modifiers stand in the opposite order to `GrabKey`. Both are numbers, so the
     * compiler accepts a mix-up.
     */
    UngrabKey(window: number, key: number, modifiers: number): void;
    /** Presses keys in place of the user, for tests. */
    require(extension: 'xtest', answer: Answer<XTest>): void;
  }

  interface XTest {
    readonly KeyPress: number;
    readonly KeyRelease: number;
    FakeInput(type: number, key: number, time: 0, window: 0, x: 0, y: 0): void;
  }

  export interface XDisplay {
    readonly client: XClient;
    readonly screen: readonly { readonly root: number }[];
    readonly min_keycode: number;
    readonly max_keycode: number;
  }

  // The client is returned before the connection stands, so listeners can be attached before
  // `ready` runs.
  export function createClient(
    options: { readonly shm: false; readonly disableBigRequests: true },
    ready: (error: Error | undefined, display: XDisplay) => void,
  ): XClient;
}
