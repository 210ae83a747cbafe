/*
 * Opens the binding dialog on its own, without the editor around it, and checks searching,
 * choosing and the list of bindings already in use. The open() helper passes two form fields and
 * an optional template text, then returns readers for the page and the promise of the dialog's
 * answer. That promise settles only when the dialog closes, so the tests await it last.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { openDialog } from '../../../../../kit/dialog/open-dialog';
import { BindingDialogComponent } from './binding-dialog';

describe('qx-binding-dialog', () => {
  async function open(content = '') {
    const dialog = TestBed.inject(Dialog);
    const answer = openDialog<string>(dialog, BindingDialogComponent, {
      data: { formFields: ['customerName', 'amount'], content },
    });
    const page = document.querySelector('qx-binding-dialog') as HTMLElement;
    // Renders at once, so the readers can be used right after a step without waiting.
    const settle = () => TestBed.tick();
    settle();
    return {
      answer,
      headings: () => [...page.querySelectorAll('h3')].map((each) => each.textContent),
      codes: () => [...page.querySelectorAll('.binding code')].map((each) => each.textContent),
      text: () => page.textContent.replaceAll(/\s+/g, ' '),
      search(text: string) {
        const field = page.querySelector('input') as HTMLInputElement;
        field.value = text;
        field.dispatchEvent(new Event('input'));
        settle();
        return field;
      },
      click(name: string) {
        const buttons = [...page.querySelectorAll('button')];
        // Compares only the beginning of the text, so a button may show more after its name, such
        // as a count.
        buttons.find((each) => each.textContent.trim().startsWith(name))?.click();
        settle();
      },
    };
  }

  it('finds bindings by all that is said of them, and gives the first for Enter', async () => {
    const dialog = await open();
    expect(dialog.headings()[0]).toBe('Form Fields');
    expect(dialog.codes()).toContain('{{ join input.params.field ", " }}');
    dialog.search('nothing like it');
    expect(dialog.text()).toContain('No bindings match "nothing like it"');
    // Capitals and outer spaces do not matter in the search. Only Date & Time is left, and Enter
    // closes the dialog with its first binding.
    const field = dialog.search(' DATE ');
    expect(dialog.headings()).toEqual(['Date & Time']);
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    expect(await dialog.answer).toBe('{{ now }}');
  });

  it('lists what the template holds already, each once', async () => {
    // Five tags give four entries: {{a.b}} and {{ a.b }} differ only in spaces and count once.
    // Block tags are listed too, and a known binding such as today keeps its description.
    const dialog = await open('{{a.b}} {{ a.b }} {{#if x}}{{ today }}{{/if}}');
    dialog.click('Used in Template');
    expect(dialog.headings()).toEqual(['Bindings found in this template (4)']);
    expect(dialog.codes()).toEqual(['{{ a.b }}', '{{ #if x }}', '{{ today }}', '{{ /if }}']);
    expect(dialog.text()).toContain('Current date as YYYY-MM-DD');
    dialog.click('Close');
    expect(await dialog.answer).toBeUndefined();
  });
});
