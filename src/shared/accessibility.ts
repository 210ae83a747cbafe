export interface AccessibilityPreferences {
  /** "system" follows the operating system. */
  readonly motion: 'system' | 'reduce';
  readonly contrast: 'standard' | 'high';
  readonly enhancedFocus: boolean;
  readonly largeTargets: boolean;
  /** Says the name of a page aloud when it opens. */
  readonly routeAnnouncements: boolean;
}

/** Complete preferences from anything: what is missing or unknown takes the default. */
export function normalizeAccessibilityPreferences(preferences: unknown): AccessibilityPreferences {
  const given: Partial<Record<keyof AccessibilityPreferences, unknown>> = Object(preferences);
  return {
    motion: given.motion === 'reduce' ? 'reduce' : 'system',
    contrast: given.contrast === 'high' ? 'high' : 'standard',
    enhancedFocus: given.enhancedFocus !== false,
    largeTargets: given.largeTargets === true,
    routeAnnouncements: given.routeAnnouncements !== false,
  };
}

export const DEFAULT_ACCESSIBILITY_PREFERENCES = normalizeAccessibilityPreferences(undefined);
