/*
 * Checks which of the frame's dialogs stay open when several are requested, and when one of them
 * counts as a question. The shared table of dialogs is overwritten with entries that load a
 * trivial component, so only label, loading time and `asks` make a difference. The helper `open`
 * ticks and then reads the labels of the containers in the document, in their order there.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { ShellDialogs } from './dialogs';
import { shellDialogs } from './slots';
import { windowProviders } from './window-providers';

@Component({ template: 'Found' })
class Found {}

describe('ShellDialogs', () => {
  let dialogs: ShellDialogs;
  const load = () => Promise.resolve(Found);
  // A copy of the real entries. The table is one object for the whole module, so it has to be
  // restored after each test.
  const real = { ...shellDialogs };

  beforeEach(() => {
    Object.assign(shellDialogs, {
      commandCenter: { label: 'Search', load },
      shortcuts: { label: 'Help', load },
      updateReady: { label: 'Update', load, asks: true },
    });
    TestBed.configureTestingModule({ providers: windowProviders });
    dialogs = TestBed.inject(ShellDialogs);
  });
  afterEach(() => Object.assign(shellDialogs, real));

  const open = () => {
    TestBed.tick();
    const containers = document.querySelectorAll('cdk-dialog-container');
    return [...containers].map((dialog) => dialog.getAttribute('aria-label'));
  };

  it('opens one dialog of a kind, however quickly it is asked twice', async () => {
    // Neither dialog is open when the two calls begin, so both load. The check after loading stops
    // the second.
    await Promise.all([dialogs.show('commandCenter'), dialogs.show('commandCenter')]);
    expect(open()).toEqual(['Search']);
  });

  it('shows the help that was asked for last, even if it had loaded first', async () => {
    // Keeps the first dialog loading until the test resolves it, by which time the other one is
    // open.
    const slow = Promise.withResolvers<typeof Found>();
    Object.assign(shellDialogs, { shortcuts: { label: 'Help', load: () => slow.promise } });
    const closed = vi.fn();
    const help = dialogs.show('shortcuts', closed);
    await dialogs.show('commandCenter');
    slow.resolve(Found);
    await help;
    expect(open()).toEqual(['Search']);
    // The help never opened, yet its caller is told that it is over.
    expect(closed).toHaveBeenCalledOnce();
    await dialogs.show('shortcuts');
    expect(open()).toEqual(['Help']);
    expect(dialogs.isAsking()).toBe(false);
  });

  it('leaves questions open, of the frame and of screens', async () => {
    await dialogs.show('updateReady');
    await dialogs.show('commandCenter');
    expect(open()).toEqual(['Update', 'Search']);
    expect(dialogs.isAsking()).toBe(true);
    TestBed.inject(Dialog).closeAll();
    expect(dialogs.isAsking()).toBe(false);
    // Opened past `ShellDialogs`, as a screen would do it, so it is not known as help and counts
    // as a question.
    TestBed.inject(Dialog).open(Found);
    expect(dialogs.isAsking()).toBe(true);
  });
});
