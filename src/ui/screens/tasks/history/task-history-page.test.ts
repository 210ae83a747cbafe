/*
 * Runs the history page against a fake bridge, first with a read that fails and then with one that
 * finds no task, and checks that the page tells the two apart.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import TaskHistoryPageComponent from './task-history-page';

it('says why there is no history, and reads it again', async () => {
  const bridge = installFakeBridge();
  // Registered right after the install, so the bridge is removed even when an expectation below
  // fails.
  onTestFinished(() => bridge.remove());
  bridge.answer('workflow:pendingApprovals', () => []);
  bridge.answer('task:get', () => Promise.reject(new Error('Orvane did not answer in time.')));
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(TaskHistoryPageComponent);
  fixture.componentRef.setInput('id', 'T1');
  const page: HTMLElement = fixture.nativeElement;
  const says = (text: string) => vi.waitFor(() => expect(page.textContent).toContain(text));
  await says('Orvane did not answer in time.');

  // The new answers have to be in place before the click, which starts the second read at once.
  bridge.answer('task:get', () => null);
  bridge.answer('task:steps', () => []);
  bridge.answer('task:files', () => null);
  page.querySelector('button')?.click();
  await says('This task no longer exists.');
});
