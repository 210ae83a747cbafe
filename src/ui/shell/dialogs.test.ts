import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { ShellDialogs } from './dialogs';
import { shellDialogs } from './slots';
import { windowProviders } from './window-providers';

@Component({ template: 'Found' })
class Search {}

describe('ShellDialogs', () => {
  it('opens one dialog of a kind, however quickly it is asked twice', async () => {
    Object.assign(shellDialogs, {
      commandCenter: { label: 'Search', load: () => Promise.resolve(Search) },
    });
    TestBed.configureTestingModule({ providers: windowProviders });
    const dialogs = TestBed.inject(ShellDialogs);
    await Promise.all([dialogs.show('commandCenter'), dialogs.show('commandCenter')]);
    TestBed.tick();
    const open = document.querySelectorAll('cdk-dialog-container');
    expect([...open].map((dialog) => dialog.getAttribute('aria-label'))).toEqual(['Search']);
  });
});
