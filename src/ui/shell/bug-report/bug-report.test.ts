/*
 * Drives the bug report service against a fake bridge and real dialogs, and checks which payloads
 * reach the main process after each decision of the user. Where a dialog has to be answered, a
 * test starts the report without awaiting it, clicks a button in that dialog and only then awaits
 * the report, whose promise stays pending until the dialog has closed. The bridge is installed
 * anew before each test and removed afterwards, so its recorded payloads belong to one test.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import { AccountSessionService } from '../../services/account-session';
import { ToastService } from '../../services/toast';
import { findControl } from '../../services/window.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../window-providers';
import { BugReportService } from './bug-report';

describe('reporting a bug', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  const capture = { name: 'screen.jpg', mimeType: 'image/jpeg', kind: 'image', dataBase64: 'AAAA' };

  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('assistant:captureScreen', () => capture);
    bridge.answer('session:status', () => ({ signedIn: true, displayName: 'Ada' }));
    TestBed.configureTestingModule({ providers: windowProviders });
  });
  afterEach(() => bridge.remove());

  // Polls for a button of the capture dialog with exactly this label, since the dialog opens only
  // after the bridge has answered. Each attempt ticks first so that a newly opened dialog renders
  // its buttons, and a throw makes `waitFor` try again.
  async function choose(label: string) {
    const button = await vi.waitFor(() => {
      TestBed.tick();
      const found = [...document.querySelectorAll('qx-screen-capture-dialog button')].find(
        ({ textContent }) => textContent.trim() === label,
      );
      if (!(found instanceof HTMLElement)) throw new Error(`There is no ${label}.`);
      return found;
    });
    button.click();
  }

  it('sends the picture that the user confirms, once', async () => {
    const service = TestBed.inject(BugReportService);
    const report = service.report();
    // The first call sets the busy flag before its first await, so this one returns at once and
    // the single capture below belongs to the first.
    await service.report();
    await choose('Attach full screen');
    await report;
    const { name, mimeType, dataBase64 } = capture;
    expect(bridge.payloadsOf('assistant:captureScreen')).toHaveLength(1);
    expect(bridge.payloadsOf('support:attachCapture')).toEqual([{ name, mimeType, dataBase64 }]);
    expect(service.isBusy()).toBe(false);
  });

  it('keeps everything to itself when the user cancels or no picture can be taken', async () => {
    const service = TestBed.inject(BugReportService);
    const report = service.report();
    await choose('Cancel');
    await report;
    // The bridge now refuses, so this report ends with a toast and no dialog to answer. The empty
    // list below covers this run and the cancelled one.
    bridge.answer('assistant:captureScreen', () => Promise.reject(new Error('Allow it first.')));
    await service.report();
    expect(bridge.payloadsOf('support:attachCapture')).toEqual([]);
    const [toast] = TestBed.inject(ToastService).toasts();
    expect(toast).toMatchObject({
      title: 'Screen capture unavailable',
      body: 'Allow it first.',
      link: { path: '/support' },
    });
  });

  it('opens a ticket about a bug, with the picture', async () => {
    const stored = {
      path: '/kept/screen.jpg',
      name: 'screen.jpg',
      size: 3,
      mimeType: 'image/jpeg',
    };
    bridge.answer('support:attachCapture', () => stored);
    const report = TestBed.inject(BugReportService).report();
    await choose('Attach full screen');
    await report;
    TestBed.tick();
    const dialog = document.querySelector('qx-new-support-ticket-dialog');
    expect(dialog?.textContent).toContain('screen.jpg');
    expect(dialog?.querySelector('input:checked')?.parentElement?.textContent).toContain('broken');
  });

  it('has guests sign in before they write anything', async () => {
    bridge.answer('session:status', () => ({ signedIn: false }));
    const account = TestBed.inject(AccountSessionService);
    // While the account is still resolving, the service lets a report through without asking, so
    // the guest's status has to be known before it starts.
    await vi.waitFor(() => expect(account.resolving()).toBe(false));
    const report = TestBed.inject(BugReportService).report();
    TestBed.tick();
    findControl('Cancel').click();
    await report;
    expect(bridge.payloadsOf('assistant:captureScreen')).toEqual([]);
  });

  it('names the screen where the user was', async () => {
    await TestBed.inject(Router).navigateByUrl('/apps/templates/new');
    expect(TestBed.inject(BugReportService).currentScreenName()).toBe('Create App Template');
  });
});
