/*
 * Takes one button through three states of the provider store: not loaded yet, loaded without an
 * agent, and configured. The store is a stub made of signals, so the test moves on by setting one
 * and waiting for the fixture to settle. The host counts the clicks that reach its own handler,
 * which shows whether the directive let them through.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import { ProviderStore } from '../../services/provider-store';
import { ConfirmService } from '../confirm/confirm';
import { AiAvailabilityDirective } from './ai-availability';

@Component({
  imports: [AiAvailabilityDirective],
  template: `<button qxAiAvailability title="Own" (click)="clicks = clicks + 1">Generate</button>`,
})
class Host {
  clicks = 0;
}

describe('qxAiAvailability', () => {
  it('leads to the set-up while it is known that no agent is configured', async () => {
    const agents = {
      providers: signal([]),
      loaded: signal(false),
      isAgentConfigured: signal(false),
      load: vi.fn(async () => undefined),
    };
    const confirm = vi.fn(async () => true);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([{ path: 'agents', children: [] }]),
        { provide: ProviderStore, useValue: agents },
        { provide: ConfirmService, useValue: { confirm } },
      ],
    });
    const fixture = TestBed.createComponent(Host);
    await fixture.whenStable();
    const button = (fixture.nativeElement as HTMLElement).querySelector('button')!;
    expect(agents.load).toHaveBeenCalled();
    // Until the store has loaded, a missing agent is not known, so this click counts. The hint is
    // null then, which removes even the element's own title.
    button.click();
    expect(fixture.componentInstance.clicks).toBe(1);
    expect(button.hasAttribute('title')).toBe(false);

    agents.loaded.set(true);
    await fixture.whenStable();
    expect(button.title).toMatch(/^AI is unavailable/);
    // The directive's capturing listener stops this click before the host's handler, so the count
    // stays at 1. The route changes only after the confirmation has resolved, hence the waitFor.
    button.click();
    expect(fixture.componentInstance.clicks).toBe(1);
    await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/agents'));

    agents.isAgentConfigured.set(true);
    await fixture.whenStable();
    expect(button.className).toBe('');
    button.click();
    expect(fixture.componentInstance.clicks).toBe(2);
    // Of the three clicks only the second asked the user.
    expect(confirm).toHaveBeenCalledTimes(1);
  });
});
