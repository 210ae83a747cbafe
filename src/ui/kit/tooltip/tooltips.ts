import { DOCUMENT, DestroyRef, inject } from '@angular/core';

import { tooltipPlace } from './tooltip-place';

/** How long the user stays at something before its tooltip shows, in milliseconds. */
const DELAY = 450;
/** After one tooltip, the next ones show at once for a while. */
const WARM = 400;
/** The title of a frame is its name for screen readers. It would lie over the page in it. */
const WITH_TIP = '[title]:not([title=""], iframe)';

/**
 * Draws the tooltips of the window: the `title` of whatever the pointer or the keyboard is at. The
 * browser's own ones look foreign, and never show for the keyboard.
 */
export function showTooltips(): void {
  const document = inject(DOCUMENT);
  const view = document.defaultView;
  const tip = document.createElement('div');
  tip.className = 'qx-tooltip';
  // The names of controls say the same already.
  tip.ariaHidden = 'true';

  let owner: HTMLElement | undefined;
  /** What the pointer's element had as its title. Without it, the browser draws nothing. */
  let taken: string | undefined;
  let timer = 0;
  let hiddenAt = 0;

  const hide = () => {
    view?.clearTimeout(timer);
    if (tip.isConnected) hiddenAt = performance.now();
    tip.remove();
  };

  /**
   * A title that changes under the pointer would bring the browser's own tooltip. One that is taken
   * away says nothing any more, as that of a page that has just been drawn there.
   */
  const changes = new MutationObserver(() => {
    if (owner && !owner.hasAttribute('title')) {
      taken = undefined;
      leave();
      return;
    }
    if (!owner?.title || taken === undefined) return;
    taken = owner.title;
    owner.title = '';
    tip.textContent = taken;
  });

  const leave = () => {
    hide();
    changes.disconnect();
    // The screen may have given it another one meanwhile.
    if (taken !== undefined && owner && !owner.title) owner.title = taken;
    owner = undefined;
    taken = undefined;
  };

  const show = (text: string, x: number | undefined) => {
    if (!owner?.isConnected || repeatsWhatIsSeen(owner, text)) return;
    tip.textContent = text;
    document.body.append(tip);
    const window = { width: document.documentElement.clientWidth, height: view?.innerHeight ?? 0 };
    const { left, top } = tooltipPlace(owner.getBoundingClientRect(), tip, window, x);
    tip.style.left = `${left}px`;
    tip.style.top = `${top}px`;
  };

  const enter = (element: HTMLElement, x?: number) => {
    leave();
    const text = element.title.trim();
    owner = element;
    const isWarm = performance.now() - hiddenAt < WARM;
    timer = view?.setTimeout(() => show(text, x), isWarm ? 0 : DELAY) ?? 0;
  };

  const onPointer = ({ target, clientX }: PointerEvent) => {
    if (target instanceof Node && owner?.contains(target) && !titled(target, owner)) return;
    const element = titled(target);
    if (!element) return leave();
    enter(element, clientX);
    taken = element.title;
    element.title = '';
    changes.observe(element, { attributeFilter: ['title'] });
  };

  const onFocus = ({ target }: FocusEvent) => {
    const element = target instanceof HTMLElement && target.matches(':focus-visible') && target;
    if (element && element !== owner && element.matches(WITH_TIP)) enter(element);
  };

  const listening = new AbortController();
  const early = { capture: true, passive: true, signal: listening.signal };
  document.addEventListener('pointerover', onPointer, early);
  document.documentElement.addEventListener('pointerleave', leave, early);
  document.addEventListener('focusin', onFocus, early);
  document.addEventListener('focusout', ({ target }) => target === owner && leave(), early);
  for (const event of ['pointerdown', 'keydown', 'wheel', 'scroll']) {
    document.addEventListener(event, hide, early);
  }
  inject(DestroyRef).onDestroy(() => {
    leave();
    listening.abort();
  });
}

/** The nearest element with a title, within another one if that is given. */
function titled(target: EventTarget | null, within?: HTMLElement): HTMLElement | undefined {
  const element = target instanceof Element ? target.closest<HTMLElement>(WITH_TIP) : null;
  return element && (!within || within.contains(element)) ? element : undefined;
}

/** Names are titles too, for the case that they are cut off. */
function repeatsWhatIsSeen(element: HTMLElement, text: string): boolean {
  const isCut =
    element.scrollWidth > element.clientWidth + 1 ||
    element.scrollHeight > element.clientHeight + 3;
  return !isCut && element.textContent.trim() === text;
}
