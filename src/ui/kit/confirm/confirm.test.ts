/*
 * Opens real dialogs through the service and answers them by button, key or backdrop, then checks
 * what the promise resolves with. Further cases cover the focus, double clicks and several
 * questions at once. Each test answers what it has opened, so no dialog is left over to disturb
 * the next.
 */
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../shell/window-providers';
import type { ConfirmOptions } from './confirm-dialog';
import { ConfirmService } from './confirm';

describe('ConfirmService', () => {
  const question: ConfirmOptions = { title: 'Delete it?', message: 'One line\nanother' };

  // The promise is returned inside an object on purpose: returned bare, `await ask()` would wait
  // for the answer before the test could give it.
  async function ask(options: ConfirmOptions) {
    const answer = TestBed.inject(ConfirmService).confirm(options);
    // Renders the dialog, whose buttons are looked up next.
    await TestBed.tick();
    // The last container is the newest question, which matters when two are open.
    const dialog = [...document.querySelectorAll('cdk-dialog-container')].at(-1) as HTMLElement;
    // This order holds for options without `other`, whose button would stand between the two.
    const [cancel, confirm] = [...dialog.querySelectorAll('button')];
    return { answer, dialog, cancel, confirm };
  }

  beforeEach(() => TestBed.configureTestingModule({ providers: windowProviders }));

  it('answers yes by the confirm button alone', async () => {
    const first = await ask(question);
    expect(first.dialog.getAttribute('aria-label')).toBe('Delete it?');
    expect(first.confirm?.textContent.trim()).toBe('Confirm');
    first.confirm?.click();
    expect(await first.answer).toBe(true);

    const second = await ask(question);
    second.cancel?.click();
    expect(await second.answer).toBe(false);

    const third = await ask(question);
    third.dialog.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true }),
    );
    expect(await third.answer).toBe(false);

    const fourth = await ask(question);
    [...document.querySelectorAll<HTMLElement>('.qx-dialog-backdrop')].at(-1)?.click();
    expect(await fourth.answer).toBe(false);
  });

  it.each([false, true])(
    'gives Enter to the answer, and the focus back: danger %s',
    async (danger) => {
      const opener = document.body.appendChild(document.createElement('button'));
      opener.focus();
      const { answer, confirm } = await ask({ ...question, danger });
      expect(document.activeElement).toBe(confirm);
      const held = new KeyboardEvent('keydown', { key: 'Enter', repeat: true, cancelable: true });
      // `dispatchEvent` returns false when a handler prevented the event, which needs
      // `cancelable`.
      expect(confirm?.dispatchEvent(held)).toBe(false);
      confirm?.click();
      await answer;
      expect(document.activeElement).toBe(opener);
      opener.remove();
    },
  );

  it('takes no second click of a double click for an answer', async () => {
    const { answer, cancel, confirm } = await ask(question);
    const backdrop = [...document.querySelectorAll('.qx-dialog-backdrop')].at(-1);
    // A `detail` of 2 marks the second click of a double click. Had either place taken it, the
    // answer would be false and the later confirm would come too late.
    for (const place of [backdrop, cancel]) {
      place?.dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
    }
    confirm?.click();
    expect(await answer).toBe(true);
  });

  it('leaves alone what lies under an answer that was given with a double click', async () => {
    const { answer, cancel } = await ask(question);
    cancel?.click();
    await answer;
    const clicked = vi.fn();
    const below = document.body.appendChild(document.createElement('button'));
    below.onclick = clicked;
    // The question is gone, yet the second click of the pair must not reach the button beneath it.
    // The plain `click()` afterwards does.
    below.dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
    expect(clicked).not.toHaveBeenCalled();
    below.click();
    expect(clicked).toHaveBeenCalled();
    below.remove();
  });

  it('settles questions that are open at once each for itself, and asks none twice', async () => {
    const below = await ask(question);
    // The copy is another object with the same content, so it gets false at once and opens no
    // dialog. The first question stays open.
    expect(await TestBed.inject(ConfirmService).confirm({ ...question })).toBe(false);
    // Other options make another question, which opens above the first. Answering it leaves the
    // lower one waiting.
    const above = await ask({ ...question, danger: true, confirmText: 'Delete' });
    expect(above.confirm?.classList).toContain('qx-button-danger');
    above.confirm?.click();
    expect(await above.answer).toBe(true);
    below.cancel?.click();
    expect(await below.answer).toBe(false);
  });
});
