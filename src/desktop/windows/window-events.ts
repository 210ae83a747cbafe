/*
 * Gives a window one object of event sources and turns it into the members through which others
 * follow it. Code that holds the `WindowEvents` emits, as the page setup does with
 * `events.crashed.emit`, while `subscriptionsOf` hands on only each source's `on`.
 */
import type { ConsoleLine, DesktopWindow, Refusable } from '../desktop';
import { createEventSource } from '../system/event-source';

export type WindowEvents = ReturnType<typeof createWindowEvents>;

/**
 * `WindowEvents` is inferred from this object, but `subscriptionsOf` is written by hand: an event
 * added here reaches no follower until it is listed there too.
 */
export const createWindowEvents = () => ({
  readyToShow: createEventSource(),
  loaded: createEventSource(),
  loadFailed: createEventSource<{ code: number; description: string; url: string }>(),
  closing: createEventSource<Refusable>(),
  closed: createEventSource(),
  crashed: createEventSource<{ reason: string }>(),
  unresponsive: createEventSource(),
  responsive: createEventSource(),
  console: createEventSource<ConsoleLine>(),
  focus: createEventSource(),
  message: createEventSource<unknown>(),
});

/** The events as the window's members, for whoever follows it. */
export const subscriptionsOf = (events: WindowEvents) =>
  ({
    onReadyToShow: events.readyToShow.on,
    onLoaded: events.loaded.on,
    onLoadFailed: events.loadFailed.on,
    onClosing: events.closing.on,
    onClosed: events.closed.on,
    onCrashed: events.crashed.on,
    onUnresponsive: events.unresponsive.on,
    onResponsive: events.responsive.on,
    onConsole: events.console.on,
    onFocus: events.focus.on,
    onMessage: events.message.on,
  }) satisfies Partial<DesktopWindow> & Record<string, unknown>;
