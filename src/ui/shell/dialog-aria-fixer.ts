import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

const dialogRoles = ['dialog', 'alertdialog'];
const innerDialog = dialogRoles.map((role) => `[role="${role}"]`).join();
const container = 'cdk-dialog-container';

/**
 * Leaves one element per dialog with the dialog role, its name and its description: the container
 * that the dialog service puts around the content.
 */
@Service()
export class DialogAriaFixer {
  private readonly dialog = inject(Dialog);
  private started = false;

  /** Looks after every dialog that opens from now on. */
  start(): void {
    if (this.started) return;
    this.started = true;
    this.dialog.afterOpened.subscribe(({ overlayRef }) => {
      const fix = () => fixContainer(overlayRef.overlayElement?.querySelector(container));
      fix();
      // Some content names itself only when it first renders.
      requestAnimationFrame(fix);
    });
  }
}

function fixContainer(outer: Element | null | undefined): void {
  if (!outer || !dialogRoles.includes(outer.getAttribute('role') ?? '')) return;
  const inner = [...outer.querySelectorAll(innerDialog)].find(
    (element) => element.closest(container) === outer,
  );
  if (!inner) return;
  if (inner.getAttribute('role') === 'alertdialog') outer.setAttribute('role', 'alertdialog');

  const labelled = outer.hasAttribute('aria-labelledby') || outer.hasAttribute('aria-label');
  const described = outer.hasAttribute('aria-describedby');
  for (const [attribute, taken] of [
    ['aria-labelledby', labelled],
    ['aria-label', labelled],
    ['aria-describedby', described],
  ] as const) {
    const value = inner.getAttribute(attribute);
    if (!value) continue;
    if (!taken) outer.setAttribute(attribute, value);
    inner.removeAttribute(attribute);
  }
  inner.removeAttribute('role');
  inner.removeAttribute('aria-modal');
}
