/*
 * Opens dialogs whose content carries its own dialog role and name, and compares the attributes of
 * the container and the content afterwards. `open` configures the window, starts the fixer, opens
 * the component and waits until the fixer has looked at it for the second time. One component has
 * its attributes from the first render, the other gets its section only later, which exercises
 * that second look.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { DialogAriaFixer } from './dialog-aria-fixer';
import { windowProviders } from './window-providers';

@Component({
  template: `<section
    role="alertdialog"
    aria-modal="true"
    aria-label="Inner"
    aria-labelledby="heading"
    aria-describedby="text"
  ></section>`,
})
class Named {}

@Component({
  template: `@if (shown()) {
    <section role="dialog" aria-label="Late"></section>
  }`,
})
class NamedLate {
  readonly shown = signal(false);
  constructor() {
    // The section is absent when the component is created and appears only after a microtask has
    // changed the signal.
    queueMicrotask(() => this.shown.set(true));
  }
}

describe('DialogAriaFixer', () => {
  async function open(content: typeof Named | typeof NamedLate, ariaLabel?: string) {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixer = TestBed.inject(DialogAriaFixer);
    fixer.start();
    // A second start must not subscribe again.
    fixer.start();
    const dialog = TestBed.inject(Dialog).open(content, { ariaLabel });
    // The fixer looks again in an animation frame that it requests on opening. Waiting for two
    // frames makes sure that this has happened.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    const container = dialog.overlayRef.overlayElement.querySelector('cdk-dialog-container');
    // Lists only attributes that are present, so an empty object shows that they were removed and
    // not just emptied.
    const attributes = (element: Element | null | undefined) =>
      Object.fromEntries(
        ['role', 'aria-modal', 'aria-label', 'aria-labelledby', 'aria-describedby']
          .filter((name) => element?.hasAttribute(name))
          .map((name) => [name, element?.getAttribute(name)]),
      );
    return {
      container: attributes(container),
      content: attributes(container?.querySelector('section')),
    };
  }

  it('moves role, name and description to the container', async () => {
    expect(await open(Named)).toEqual({
      container: {
        role: 'alertdialog',
        'aria-modal': 'true',
        'aria-label': 'Inner',
        'aria-labelledby': 'heading',
        'aria-describedby': 'text',
      },
      content: {},
    });
  });

  it('keeps the name that the opener gave, and still cleans the content', async () => {
    // The inner `aria-labelledby` is dropped and not moved, because it would take precedence over
    // the label 'Outer'. The description still moves, since the opener gave none.
    expect(await open(Named, 'Outer')).toEqual({
      container: {
        role: 'alertdialog',
        'aria-modal': 'true',
        'aria-label': 'Outer',
        'aria-describedby': 'text',
      },
      content: {},
    });
  });

  it('also finds content that renders late', async () => {
    const { container, content } = await open(NamedLate);
    expect(container).toMatchObject({ 'aria-label': 'Late' });
    expect(content).toEqual({});
  });
});
