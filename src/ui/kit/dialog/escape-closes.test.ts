import { DEFAULT_DIALOG_CONFIG, Dialog, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { escapeClosesDialogs } from './escape-closes';

const template = '<input /><button (click)="dialog.close()">Cancel</button>';

@Component({ selector: 'qx-loses', template })
class LosesComponent {
  protected readonly dialog = inject(DialogRef);
}

@Component({ selector: 'qx-asks', host: { 'data-asks-before-loss': '' }, template })
class AsksComponent {
  protected readonly dialog = inject(DialogRef);
}

it.each([
  ['keeps a dialog open that would lose what was entered', LosesComponent, 1],
  ['leaves one that asks about that itself', AsksComponent, 0],
])('%s', async (_, component, open) => {
  const config = { provide: DEFAULT_DIALOG_CONFIG, useValue: { disableClose: true } };
  TestBed.configureTestingModule({ providers: [config, escapeClosesDialogs] });
  const dialogs = TestBed.inject(Dialog);
  const { overlayRef } = dialogs.open<unknown>(component);
  overlayRef.overlayElement
    .querySelector('input')!
    .dispatchEvent(new InputEvent('input', { bubbles: true }));
  const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  document.body.dispatchEvent(key);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(dialogs.openDialogs).toHaveLength(open);
  dialogs.closeAll();
});
