import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';

import { ProviderStore } from '../../services/provider-store';
import { ToastService } from '../../services/toast';
import { windowProviders } from '../../shell/window-providers';
import { ApprovalModeSelectComponent } from './approval-mode-select';

const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  model: 'a',
  models: ['a', 'b'],
  agenticPolicy: { ...DEFAULT_AGENT_POLICY, approvalMode: 'review' },
};

/**
 * The store starts without agents, and its signal is handed back so that a test can add them
 * later. Saving succeeds unless a test makes the mock reject.
 */
async function draw(inputs: Record<string, unknown>) {
  const providers = signal<unknown[]>([]);
  const setApprovalMode = vi.fn(async () => undefined);
  TestBed.configureTestingModule({
    providers: [
      ...windowProviders,
      { provide: ProviderStore, useValue: { providers, setApprovalMode } },
    ],
  });
  const fixture = TestBed.createComponent(ApprovalModeSelectComponent);
  const chosen: unknown[] = [];
  fixture.componentInstance.valueChange.subscribe((mode) => chosen.push(mode));
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  const trigger = (fixture.nativeElement as HTMLElement).querySelector('button')!;
  return {
    providers,
    setApprovalMode,
    chosen,
    trigger,
    // Searches the whole document, so it doesn't matter where the popover is attached. Undefined
    // means that no menu is open.
    menu: () => document.querySelector('.qx-popover')?.textContent.replace(/\s+/g, ' '),
    ticked: () =>
      [...document.querySelectorAll('[role=option].is-active strong')].map(
        (each) => each.textContent,
      ),
    // Expects a closed menu, since its first click is meant to open it. The first option
    // containing the label is taken; an unknown label clicks nothing and shows only in later
    // expectations.
    choose: async (label: string) => {
      trigger.click();
      await fixture.whenStable();
      const options = [...document.querySelectorAll<HTMLElement>('[role=option]')];
      options.find((option) => option.textContent.includes(label))?.click();
      await fixture.whenStable();
    },
    settled: () => fixture.whenStable(),
    toasts: () =>
      TestBed.inject(ToastService)
        .toasts()
        .map(({ title, body }) => [title, body]),
  };
}

describe('qx-approval-mode-select', () => {
  it('keeps a mode for one run, and goes back to the policy of the agent', async () => {
    // The store doesn't know this agent, so there is no policy to save to and choices are emitted
    // instead.
    const picker = await draw({ agentMode: 'review', agentId: 'unknown' });
    expect(picker.trigger.textContent.trim()).toBe('Review');
    expect(picker.trigger.title).toBe('Approval mode: Ask before changes (agent policy)');
    picker.trigger.click();
    await picker.settled();
    expect(picker.menu()).toContain('Agent policy · Review');
    expect(picker.ticked()).toEqual(['Agent policy']);
    // Closes the menu again, because choosing starts with a click on the trigger.
    picker.trigger.click();
    await picker.choose('Read only');
    expect(picker.trigger.title).toBe('Approval mode: Read only (this run)');
    await picker.choose('Agent policy');
    // Null stands for going back to the agent's policy.
    expect(picker.chosen).toEqual(['readOnly', null]);
    expect(picker.setApprovalMode).not.toHaveBeenCalled();
  });

  it('saves to the policy of an agent that it knows, as soon as it knows it', async () => {
    // With an empty store the mode is still unknown and reads "Auto". It must change to "Review"
    // once the agent arrives, without a new input.
    const picker = await draw({ agentId: 'PV1', model: 'other' });
    expect(picker.trigger.textContent.trim()).toBe('Auto');
    picker.providers.set([agent]);
    await picker.settled();
    expect(picker.trigger.textContent.trim()).toBe('Review');
    picker.trigger.click();
    await picker.settled();
    expect(picker.menu()).toContain('shared by all 2 of its models. Used everywhere');
    expect(picker.menu()).not.toMatch(/Running|Use the mode configured/);
    picker.trigger.click();

    // This is the mode that the policy already has, so nothing may be saved.
    await picker.choose('Ask before changes');
    expect(picker.setApprovalMode).not.toHaveBeenCalled();
    await picker.choose('Read only');
    expect(picker.setApprovalMode).toHaveBeenCalledWith('PV1', 'readOnly');
    picker.setApprovalMode.mockRejectedValue(new Error('The agent is gone.'));
    await picker.choose('Work without asking');
    // Neither the saved choice nor the failed one is emitted as a mode for the run; the user hears
    // of both through toasts.
    expect(picker.chosen).toEqual([]);
    expect(picker.toasts()).toEqual([
      ['Ollama: Read only', "Saved to the agent's policy."],
      ['Could not save the approval mode', 'The agent is gone.'],
    ]);
  });
});
