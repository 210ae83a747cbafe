/*
 * Runs escapeLeadsTo inside a real router, with one component standing for a record and one for
 * every other address. The first test comes to the record from various pages and checks where
 * Escape goes. The second puts a dialog over the record, which the key closes, and checks that the
 * address stays.
 */
import { DEFAULT_DIALOG_CONFIG, Dialog, DialogRef } from '@angular/cdk/dialog';
import { Component, ElementRef, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { escapeClosesDialogs } from '../dialog/escape-closes';
import { escapeLeadsTo } from './escape-leads-to';

@Component({ selector: 'qx-list', template: '' })
class ListComponent {}

@Component({ selector: 'qx-record', template: '' })
class RecordComponent {
  constructor() {
    escapeLeadsTo(() => '/tasks');
  }
}

// A former address of one part wins over '/tasks', as '/inbox' does. '/tasks?status=FAILED' begins
// with '/tasks', so the plain address is used, and addresses of several parts are never returned
// to.
it.each([
  ['/inbox', '/inbox'],
  ['/tasks?status=FAILED', '/tasks'],
  ['/tasks/2/history', '/tasks'],
  ['/workflows/3', '/tasks'],
])('leads who came to a task from %s to %s', async (from, to) => {
  const routes = [
    { path: 'tasks/1', component: RecordComponent },
    { path: '**', component: ListComponent },
  ];
  TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
  const window = await RouterTestingHarness.create(from);
  await window.navigateByUrl('/tasks/1');
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  // The listener does not wait for its navigation, so the address changes only later.
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe(to));
});

/** Closes itself by the key. */
@Component({ selector: 'qx-notice', template: '' })
class NoticeComponent {
  constructor() {
    const dialog = inject(DialogRef);
    // Closes without preventing the default, so only the look at open dialogs before the key
    // arrives can tell that it was meant for this one.
    dialog.keydownEvents.subscribe(() => dialog.close());
  }
}

@Component({ selector: 'qx-question', template: '<button>Cancel</button>' })
class QuestionComponent {
  constructor() {
    const dialog = inject(DialogRef);
    // Clicks on the button bubble up to the host. The component does nothing with the key itself.
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.onclick = () => dialog.close();
  }
}

it.each([QuestionComponent, NoticeComponent])(
  'stays on the page when the key has closed a dialog over it',
  async (dialog) => {
    const routes = [
      { path: 'tasks/1', component: RecordComponent },
      { path: '**', component: ListComponent },
    ];
    TestBed.configureTestingModule({
      providers: [
        provideRouter(routes),
        { provide: DEFAULT_DIALOG_CONFIG, useValue: { disableClose: true } },
        escapeClosesDialogs,
      ],
    });
    await RouterTestingHarness.create('/tasks/1');
    const dialogs = TestBed.inject(Dialog);
    dialogs.open<unknown>(dialog);
    // It has to bubble from the body to reach the listener on the document, and be cancelable for
    // preventDefault to show.
    const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
    document.body.dispatchEvent(key);
    // A navigation that must not happen cannot be waited for, so this leaves time for a wrong one
    // to finish.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(dialogs.openDialogs).toHaveLength(0);
    expect(TestBed.inject(Router).url).toBe('/tasks/1');
  },
);
