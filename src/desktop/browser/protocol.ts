/*
 * Types alone describe the messages here, so nothing checks at run time what the browser really
 * sends. A session looks up a method's name in `Methods`, where the first of the pair is what
 * `send` and `tell` take and the second is what the promise of `send` gives. `Events` maps a name
 * to what the listeners of `on` receive. The other types are parts of these messages.
 */
import type { PagePart } from '../desktop';
import type { NetworkEvent } from '../system/system-proxy';

/** The part of the browser's debugging protocol that the host speaks: what each method takes and answers. */
export interface Methods {
  'Browser.close': [Nothing, Nothing];
  'Browser.getVersion': [Nothing, Nothing];
  'Browser.getWindowForTarget': [{ targetId: string }, { windowId: number; bounds: Place }];
  'Browser.setWindowBounds': [
    { windowId: number; bounds: WindowBounds | { windowState: WindowState } },
    Nothing,
  ];
  'Browser.grantPermissions': [{ origin?: string; permissions: readonly string[] }, Nothing];
  'Storage.clearCookies': [Nothing, Nothing];
  'Storage.setCookies': [{ cookies: readonly Cookie[] }, Nothing];

  'Target.setAutoAttach': [
    {
      autoAttach: true;
      /**
       * A new page stands still until it is told `Runtime.runIfWaitingForDebugger`, which leaves
       * time for settings before its first script.
       */
      waitForDebuggerOnStart: true;
      /**
       * Messages then carry `sessionId` at their top level, where the pipe looks for it to find
       * the page.
       */
      flatten: true;
      filter: readonly { type: 'page' }[];
    },
    Nothing,
  ];
  'Target.setDiscoverTargets': [{ discover: true; filter: readonly { type: 'page' }[] }, Nothing];
  'Target.createTarget': [{ url: string; hidden?: true; newWindow?: true }, { targetId: string }];
  'Target.attachToTarget': [{ targetId: string; flatten: true }, Nothing];
  'Target.detachFromTarget': [{ sessionId: string }, Nothing];
  'Target.closeTarget': [{ targetId: string }, Nothing];

  'Page.enable': [Nothing, Nothing];
  /** Without a loader the page stays, and has only moved within itself. */
  'Page.navigate': [{ url: string }, { errorText?: string; loaderId?: string }];
  'Page.reload': [{ ignoreCache: boolean }, Nothing];
  'Page.bringToFront': [Nothing, Nothing];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string }, { identifier: string }];
  'Page.removeScriptToEvaluateOnNewDocument': [{ identifier: string }, Nothing];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, Nothing];
  'Page.captureScreenshot': [
    { format: 'png'; captureBeyondViewport?: true; clip?: PagePart },
    { data: string },
  ];
  'Page.stopLoading': [Nothing, Nothing];
  'Page.printToPDF': [
    {
      landscape: boolean;
      /**
       * The browser leaves backgrounds out of print by default.
       */
      printBackground: true;
      preferCSSPageSize: true;
      generateTaggedPDF: boolean;
    },
    { data: string },
  ];

  'Runtime.enable': [Nothing, Nothing];
  'Runtime.runIfWaitingForDebugger': [Nothing, Nothing];
  'Runtime.addBinding': [{ name: string }, Nothing];
  'Runtime.evaluate': [
    { expression: string; returnByValue?: true; awaitPromise?: true; userGesture?: true },
    // Only whoever wrote the script knows what it answers. An object that is no value gets an id.
    { result: { value: never; objectId?: string }; exceptionDetails?: ExceptionDetails },
  ];
  'Runtime.releaseObject': [{ objectId: string }, Nothing];
  /** The path is empty for a file that a script has made. */
  'DOM.getFileInfo': [{ objectId: string }, { path: string }];

  'Input.dispatchKeyEvent': [
    {
      /**
       * A raw key press enters no text by itself.
       */
      type: 'rawKeyDown' | 'keyUp';
      key: string;
      code: string;
      windowsVirtualKeyCode: number;
      /**
       * A sum of bits: Alt 1, Ctrl 2, Meta 4, Shift 8. Ctrl+Shift is 2 + 8 = 10.
       */
      modifiers: number;
      commands?: readonly string[];
    },
    Nothing,
  ];
  'Log.enable': [Nothing, Nothing];
  'Inspector.enable': [Nothing, Nothing];
  'Emulation.setDeviceMetricsOverride': [
    { width: number; height: number; deviceScaleFactor: number; mobile: boolean },
    Nothing,
  ];
  'Emulation.clearDeviceMetricsOverride': [Nothing, Nothing];
  'Emulation.setDefaultBackgroundColorOverride': [{ color: Rgba }, Nothing];
  'Emulation.setFocusEmulationEnabled': [{ enabled: boolean }, Nothing];
  'Emulation.setScriptExecutionDisabled': [{ value: boolean }, Nothing];
  'Tracing.start': [
    {
      /**
       * The trace comes in `Tracing.dataCollected` events, and `Tracing.tracingComplete` follows
       * the last. The answer to `Tracing.end` comes without it.
       */
      transferMode: 'ReportEvents';
      traceConfig: { includedCategories: string[]; excludedCategories: string[] };
    },
    Nothing,
  ];
  'Tracing.end': [Nothing, Nothing];
  'Fetch.enable': [{ patterns: readonly { resourceType: 'Document' }[] }, Nothing];
  'Fetch.continueRequest': [{ requestId: string }, Nothing];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'Aborted' }, Nothing];
}

/**
 * Even an event of `Nothing` has to come with an empty object as its params: a session calls no
 * listener for a message without params.
 */
export interface Events {
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo };
  'Target.detachedFromTarget': { sessionId: string; targetId: string };
  'Target.targetDestroyed': { targetId: string };
  'Target.targetCrashed': { targetId: string };
  'Page.frameStartedNavigating': { frameId: string; navigationType: string };
  'Page.frameStoppedLoading': { frameId: string };
  'Page.frameNavigated': {
    frame: {
      id: string;
      /**
       * Missing for the main frame, which tells it from frames within the page.
       */
      parentId?: string;
      url: string;
      urlFragment?: string;
      /** What could not be loaded, when an error of the browser stands in its place. */
      unreachableUrl?: string;
    };
  };
  'Page.navigatedWithinDocument': { frameId: string; url: string };
  'Page.domContentEventFired': Nothing;
  'Page.loadEventFired': Nothing;
  'Page.javascriptDialogOpening': { type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' };
  'Runtime.bindingCalled': { name: string; payload: string };
  'Runtime.consoleAPICalled': {
    type: string;
    /**
     * In milliseconds since 1970.
     */
    timestamp: number;
    /**
     * Plain values come as `value`; an object such as an error has a `description` instead.
     */
    args: readonly { value?: unknown; description?: string }[];
    stackTrace?: { callFrames: readonly CallFrame[] };
  };
  'Runtime.exceptionThrown': { timestamp: number; exceptionDetails: ExceptionDetails };
  'Log.entryAdded': {
    entry: {
      level: 'verbose' | 'info' | 'warning' | 'error';
      text: string;
      timestamp: number;
      url?: string;
      lineNumber?: number;
    };
  };
  'Inspector.targetCrashed': Nothing;
  'Inspector.targetReloadedAfterCrash': Nothing;
  'Tracing.dataCollected': { value: NetworkEvent[] };
  'Tracing.tracingComplete': Nothing;
  'Fetch.requestPaused': { requestId: string; frameId: string; request: { url: string } };
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/**
 * What is left out stays as it is. A maximised window has to become `normal` in a call of its own
 * before it takes new measures.
 */
export interface WindowBounds {
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
}

/**
 * By its type this also passes for `WindowBounds`, and then takes its `windowState` along.
 */
export interface Place extends Required<WindowBounds> {
  readonly windowState: WindowState;
}

export interface TargetInfo {
  /**
   * Stays the same when the page is reattached, while the session's name changes. So the pipe
   * keeps its pages under this.
   */
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly openerId?: string;
}

/**
 * A script that throws does not make `send` reject: `Runtime.evaluate` still answers, with this
 * beside the result, so callers have to look for it.
 */
export interface ExceptionDetails {
  readonly text: string;
  readonly url?: string;
  /**
   * Counts from 0: the twelfth line is 11.
   */
  readonly lineNumber: number;
  /**
   * A thrown string has no description, so readers need `text` to fall back on.
   */
  readonly exception?: { readonly description?: string };
}

interface CallFrame {
  readonly url: string;
  readonly lineNumber: number;
}

/**
 * Without a time of expiry, it is a cookie for the browser's session.
 */
interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
  readonly httpOnly: boolean;
  readonly sameSite: 'Strict';
  readonly priority: 'High';
}

/** Red, green and blue from 0 to 255, opacity from 0 to 1. */
interface Rgba {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  /**
   * With 0 here the default background is transparent, whatever the colours are.
   */
  readonly a: number;
}

/**
 * The empty object type. Params are required in `send` and `tell`, so callers pass `{}`.
 */
type Nothing = Record<never, never>;
