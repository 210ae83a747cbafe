const MARKED_MS = 1600;

/** Brings a setting into view, with the focus on its control, and marks it for a moment. */
export function revealSetting(page: HTMLElement, name: string): void {
  const row = page.querySelector<HTMLElement>(`[data-setting="${CSS.escape(name)}"]`);
  if (!row) return;
  row.scrollIntoView({ block: 'center' });
  const control = row.querySelector<HTMLElement>(
    ':is(input, textarea, select, button):not(:disabled, [tabindex="-1"])',
  );
  control?.focus({ preventScroll: true });
  row.classList.add('qx-found');
  setTimeout(() => row.classList.remove('qx-found'), MARKED_MS);
}
