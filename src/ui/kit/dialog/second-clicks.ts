import { Dialog } from '@angular/cdk/dialog';
import { inject, provideEnvironmentInitializer } from '@angular/core';

/**
 * A dialog that opens or closes by a double click lies, or lay, where its second click lands. That
 * click answers no question unseen, and opens nothing beneath.
 */
export const loseSecondClicks = provideEnvironmentInitializer(() => {
  inject(Dialog).afterOpened.subscribe(({ closed }) => {
    ignoreSecondClick();
    closed.subscribe(ignoreSecondClick);
  });
});

/** For a click that takes its target away: the second one would land on what comes in its place. */
export const ignoreSecondClick = () =>
  document.addEventListener('click', ignoreFurther, { capture: true });

/** A new series of clicks ends it. */
function ignoreFurther(event: MouseEvent): void {
  if (event.detail < 2) {
    document.removeEventListener('click', ignoreFurther, { capture: true });
    return;
  }
  event.preventDefault();
  event.stopPropagation();
}
