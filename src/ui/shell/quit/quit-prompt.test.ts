/*
 * Drives the quit prompt through a fake bridge: events go in as the main process would send them,
 * and the recorded payloads show what the window sent back. The cases cover acknowledgement, the
 * three ways a user can decide, and which dialog survives repeated, replaced and dismissed
 * requests.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../window-providers';
import { QuitPromptService } from './quit-prompt';

describe('QuitPromptService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;

  beforeEach(() => {
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    TestBed.inject(QuitPromptService).start();
  });
  afterEach(() => bridge.remove());

  const dialogs = () => [...document.querySelectorAll('qx-quit-confirm-dialog')];
  // Sends one request and returns the controls of the newest dialog. The buttons are taken in
  // template order, with cancel before quit.
  const ask = async (id: string, activity: string[] = []) => {
    const texts = { title: 'Quit Orvane?', message: '', confirmText: 'Quit', cancelText: 'Cancel' };
    bridge.tell('event:quit-requested', { id, activity, ...texts });
    await TestBed.tick();
    const dialog = dialogs().at(-1);
    const [cancel, quit] = dialog?.querySelectorAll('button') ?? [];
    return { dialog, cancel, quit, tick: dialog?.querySelector('input') };
  };
  const answers = async () => {
    // Waits for a full turn of the event loop, so that an answer sent late would be recorded too.
    // That matters most where none is expected.
    await new Promise((resolve) => setTimeout(resolve));
    return bridge.payloadsOf('quit:respond');
  };

  it('says that it asks, and sends what the user decides', async () => {
    const first = await ask('1', ['1 terminal is open']);
    expect(bridge.payloadsOf('quit:acknowledge')).toEqual([{ id: '1' }]);
    expect([...(first.dialog?.querySelectorAll('li') ?? [])]).toHaveLength(1);
    first.tick?.click();
    first.quit?.click();
    const second = await ask('2');
    second.tick?.click();
    second.cancel?.click();
    const third = await ask('3');
    // The CDK looks at keyCode and listens further up the document, so the event needs both the
    // code and bubbling.
    const escape = { key: 'Escape', keyCode: 27, bubbles: true };
    third.dialog?.dispatchEvent(new KeyboardEvent('keydown', escape));
    expect(await answers()).toEqual([
      { id: '1', quit: true, dontAskAgain: true },
      { id: '2', quit: false, dontAskAgain: false },
      { id: '3', quit: false, dontAskAgain: false },
    ]);
  });

  it('keeps its dialog for a repeated question, and answers for no other that it closed', async () => {
    await ask('1');
    await ask('1');
    expect(dialogs()).toHaveLength(1);
    await ask('2');
    expect(dialogs()).toHaveLength(1);
    // Request 2 has replaced request 1, so this late dismissal must not touch the open dialog.
    bridge.tell('event:quit-prompt-dismissed', { id: '1' });
    expect(dialogs()).toHaveLength(1);
    bridge.tell('event:quit-prompt-dismissed', { id: '2' });
    expect(dialogs()).toHaveLength(0);
    // Three requests give three acknowledgements, the repeated one included, although only two
    // dialogs were opened.
    expect(bridge.payloadsOf('quit:acknowledge')).toHaveLength(3);
    expect(await answers()).toEqual([]);
  });
});
