/** Pixels between a tooltip and its owner, and at the edges of the window. */
const GAP = 6;
const MARGIN = 8;
/** What is wider has its tooltip at the pointer, not at its middle. */
const WIDE = 240;

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Below its owner, or above where there is no room, and always whole. */
export function tooltipPlace(
  owner: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>,
  tip: { readonly offsetWidth: number; readonly offsetHeight: number },
  window: Size,
  pointer?: number,
): { left: number; top: number } {
  const middle =
    owner.width > WIDE && pointer !== undefined ? pointer : owner.left + owner.width / 2;
  const most = window.width - tip.offsetWidth - MARGIN;
  const below = owner.bottom + GAP;
  const fits = below + tip.offsetHeight + MARGIN <= window.height;
  return {
    left: Math.max(MARGIN, Math.min(most, middle - tip.offsetWidth / 2)),
    top: fits ? below : Math.max(MARGIN, owner.top - GAP - tip.offsetHeight),
  };
}
