/*
 * Opens real CDK dialogs with escapeClosesDialogs installed, and checks when Escape and the way
 * back through the history close them. Two small components share one template with an input and a
 * Cancel button; they differ in the attribute that says a dialog asks about losses itself. The
 * outcome is read from the number of open dialogs and, for the way back, from the router's URL.
 */
import { DEFAULT_DIALOG_CONFIG, Dialog, DialogRef } from '@angular/cdk/dialog';
import { Location } from '@angular/common';
import { provideLocationMocks } from '@angular/common/testing';
import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter, withRouterConfig } from '@angular/router';

import { escapeClosesDialogs } from './escape-closes';

const template = '<input /><button (click)="dialog.close()">Cancel</button>';

@Component({ selector: 'qx-loses', template })
class LosesComponent {
  protected readonly dialog = inject(DialogRef);
}

/**
 * The attribute sits on the host, above the input, so what is typed there doesn't count as
 * touching the dialog and Escape still clicks Cancel.
 */
@Component({ selector: 'qx-asks', host: { 'data-asks-before-loss': '' }, template })
class AsksComponent {
  protected readonly dialog = inject(DialogRef);
}

it.each([
  ['keeps a dialog open that would lose what was entered', LosesComponent, 1],
  ['leaves one that asks about that itself', AsksComponent, 0],
])('%s', async (_, component, open) => {
  // Turns off the CDK's own closing by Escape, so a dialog that closes here was closed through its
  // Cancel button.
  const config = { provide: DEFAULT_DIALOG_CONFIG, useValue: { disableClose: true } };
  TestBed.configureTestingModule({ providers: [config, escapeClosesDialogs] });
  const dialogs = TestBed.inject(Dialog);
  const { overlayRef } = dialogs.open<unknown>(component);
  overlayRef.overlayElement
    .querySelector('input')!
    .dispatchEvent(new InputEvent('input', { bubbles: true }));
  const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  // The CDK listens for keys on the body and passes them to the topmost overlay that wants them,
  // so the dialog needs no focus here.
  document.body.dispatchEvent(key);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(dialogs.openDialogs).toHaveLength(open);
  // The first case ends with its dialog open, which would otherwise outlast the test.
  dialogs.closeAll();
});

it('leads back out of a dialog before it leads to another page', async () => {
  // An aborted step back must restore the place in the history. "computed" moves forward again,
  // whereas the default would write /workflows over the entry of /tasks, and the second step back
  // could not reach it.
  const pages = provideRouter(
    [{ path: '**', component: LosesComponent }],
    withRouterConfig({ canceledNavigationResolution: 'computed' }),
  );
  const config = { provide: DEFAULT_DIALOG_CONFIG, useValue: { disableClose: true } };
  const providers = [config, pages, provideLocationMocks(), escapeClosesDialogs];
  TestBed.configureTestingModule({ providers });
  const router = TestBed.inject(Router);
  // Also starts the router's listening to the location, without which back() would go unnoticed.
  router.initialNavigation();
  await router.navigateByUrl('/tasks');
  await router.navigateByUrl('/workflows');
  const dialogs = TestBed.inject(Dialog);
  dialogs.open(LosesComponent);
  const back = async () => {
    TestBed.inject(Location).back();
    await new Promise((resolve) => setTimeout(resolve, 50));
    return [dialogs.openDialogs.length, router.url];
  };
  // The first step back is spent on the dialog, with the page unchanged; the second one changes
  // the page.
  expect(await back()).toEqual([0, '/workflows']);
  expect(await back()).toEqual([0, '/tasks']);
});
