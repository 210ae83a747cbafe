import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { findControl } from '../../../../services/window.fixture';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { SAMPLE_APP } from '../workshop/samples';
import { type AppRunStartedEvent, AssistantAppCardComponent } from './assistant-app-card';

describe('qx-assistant-app-card', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('apps:runs', () => []);
    bridge.answer('task:steps', () => []);
    TestBed.configureTestingModule({ providers: [provideRouter([])] });
  });
  afterEach(() => {
    TestBed.resetTestingModule();
    bridge.remove();
  });

  async function show(more: object = {}) {
    const fixture = TestBed.createComponent(AssistantAppCardComponent);
    fixture.componentRef.setInput('app', { ...SAMPLE_APP, ...more });
    fixture.componentRef.setInput('prefill', {
      token: 1,
      values: { customer: 'Ann', wishes: 'Two chairs', code: '••••••••' },
    });
    document.body.append(fixture.nativeElement);
    await fixture.whenStable();
    const started: AppRunStartedEvent[] = [];
    fixture.componentInstance.started.subscribe((event) => started.push(event));
    const input = (type: string): HTMLInputElement =>
      fixture.nativeElement.querySelector(`qx-form-runtime input[type=${type}]`);
    const press = async (name: string) => {
      findControl(name).click();
      await fixture.whenStable();
    };
    return { fixture, started, input, press };
  }

  it('runs the app with the values of an earlier run, and asks for its password again', async () => {
    const task = { id: 't', status: 'QUEUED', createdAt: '2027', input: { appId: 'offer' } };
    bridge.answer('apps:run', () => task);
    const { fixture, started, input, press } = await show();
    expect(input('password').value).toBe('');
    input('password').value = 'swordfish';
    input('password').dispatchEvent(new Event('input', { bubbles: true }));

    // Folded, it keeps what was entered, and the focus.
    input('password').focus();
    fixture.componentRef.setInput('collapsed', true);
    await fixture.whenStable();
    expect(document.activeElement?.ariaExpanded).toBe('false');
    fixture.componentRef.setInput('collapsed', false);
    await fixture.whenStable();
    await press('Run');
    await vi.waitUntil(() => started.length > 0);
    expect(bridge.payloadsOf('apps:run')).toMatchObject([{ values: { code: 'swordfish' } }]);
    expect(started).toEqual([
      {
        task,
        summary:
          'Run “Offer for a customer”\nCustomer: Ann\nWhat they asked for: Two chairs\nCode for the price list: ••••••••',
      },
    ]);
  });

  it('begins at the top of the form with an earlier run, and with another app', async () => {
    const { fixture } = await show();
    fixture.nativeElement.style.setProperty('--app-card-height', '8rem');
    const body: HTMLElement = fixture.nativeElement.querySelector('.body');
    const changes = { prefill: { token: 2, values: {} }, app: { ...SAMPLE_APP, id: 'other' } };
    for (const [input, value] of Object.entries(changes)) {
      body.scrollTop = 40;
      expect(body.scrollTop).toBe(40);
      fixture.componentRef.setInput(input, value);
      await fixture.whenStable();
      expect(body.scrollTop, input).toBe(0);
    }
  });

  it('tells why an app can not run, and keeps the form', async () => {
    bridge.answer('apps:run', () => {
      throw new Error('It runs already.');
    });
    const { fixture, started, press } = await show();
    await press('Run');
    const alert = () => fixture.nativeElement.querySelector('[role=alert]')?.textContent.trim();
    await vi.waitUntil(alert);
    expect(alert()).toBe('It runs already.');
    expect(started).toEqual([]);
  });
});
