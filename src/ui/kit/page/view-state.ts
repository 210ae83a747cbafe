export type ViewState = 'loading' | 'error' | 'empty' | 'filtered-empty' | 'content';

/**
 * What a screen that lists records shows. Only a screen with nothing to show gives way to loading
 * and errors: a reload keeps the records in view.
 */
export function resolveViewState(facts: {
  /** The first load is running. */
  readonly loading: boolean;
  readonly loadFailed: boolean;
  /** Records that the screen holds, and those left by its search and filters. */
  readonly total: number;
  readonly filtered: number;
}): ViewState {
  if (facts.total === 0) {
    if (facts.loading) return 'loading';
    return facts.loadFailed ? 'error' : 'empty';
  }
  return facts.filtered === 0 ? 'filtered-empty' : 'content';
}
