export interface WindowSize {
  readonly width: number;
  readonly height: number;
  readonly minWidth: number;
  readonly minHeight: number;
}

const MARGIN = 16;
const SMALLEST = 360;

/**
 * Makes a window no larger than the display's work area. `constrained` tells that even its smallest
 * size had to be lowered.
 */
export function fitWindowToDisplay(
  request: WindowSize,
  area: { readonly width: number; readonly height: number } | undefined,
): WindowSize & { readonly constrained: boolean } {
  if (!area || !isUsable(area.width) || !isUsable(area.height)) {
    return { ...request, constrained: false };
  }
  const widest = Math.max(SMALLEST, area.width - MARGIN);
  const highest = Math.max(SMALLEST, area.height - MARGIN);
  return {
    width: Math.min(request.width, widest),
    height: Math.min(request.height, highest),
    minWidth: Math.min(request.minWidth, widest),
    minHeight: Math.min(request.minHeight, highest),
    constrained: request.minWidth > widest || request.minHeight > highest,
  };
}

const isUsable = (length: number): boolean => Number.isFinite(length) && length > 0;
