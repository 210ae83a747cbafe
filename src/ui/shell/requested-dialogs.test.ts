/*
 * Checks that changes of the update state open and close the matching dialogs without any button
 * being pressed. Each case pushes a state through the fake bridge, waits for the dialog with the
 * expected label and then acts as the user would.
 */
import { TestBed } from '@angular/core/testing';

import type { UpdateState } from '#shared/records/update-state';

import { UpdateStore } from '../services/update-store';
import { installFakeBridge } from '../services/window-bridge.fixture';
import { openRequestedDialogs } from './requested-dialogs';
import { windowProviders } from './window-providers';

describe('dialogs that open by themselves', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  const versions = { version: '2.1', currentVersion: '2.0' };
  const release = { ...versions, notes: [], downloadUrl: null, releaseNotesUrl: null };

  beforeEach(() => {
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    TestBed.runInInjectionContext(openRequestedDialogs);
  });
  afterEach(() => bridge.remove());

  const dialog = () => document.querySelector('cdk-dialog-container');
  // Pass undefined as the name to expect no dialog: the optional chain then yields undefined,
  // whereas a dialog without a label would yield null and fail.
  async function updateTo(state: UpdateState, name: string | undefined) {
    bridge.tell('event:update-changed', state);
    await vi.waitFor(() => {
      // Effects and rendering need a tick, and it is repeated on every attempt because the dialog
      // may appear only after some asynchronous work.
      TestBed.tick();
      expect(dialog()?.getAttribute('aria-label')).toBe(name);
    });
  }

  it('offers a restart that can wait', async () => {
    await updateTo({ status: 'ready', version: '2.1', notes: [] }, 'Update ready');
    const escape = { key: 'Escape', keyCode: 27, bubbles: true };
    dialog()?.dispatchEvent(new KeyboardEvent('keydown', escape));
    expect(dialog()).toBeNull();
    // Closing by Escape must reach the store as well, or the dialog would still count as wanted.
    expect(TestBed.inject(UpdateStore).readyDialogVisible()).toBe(false);
  });

  it('insists on a required update, and downloads it once', async () => {
    const blocked = { ...release, status: 'blocked', minimumSupportedVersion: '2.1' } as const;
    await updateTo(blocked, 'Required update');
    const button = dialog()?.querySelector('button');
    bridge.answer('update:download', () => ({ ...versions, status: 'downloading', progress: 1 }));
    button?.click();
    await vi.waitFor(() => expect(TestBed.inject(UpdateStore).state().status).toBe('downloading'));
    // The state is already downloading, so this second click must not send another request.
    button?.click();
    expect(bridge.payloadsOf('update:download')).toHaveLength(1);
    await updateTo({ status: 'idle' }, undefined);
  });
});
