/*
 * Tests the badge from its pure helpers up to the component. Tone, text and place are checked as
 * plain functions with worked values. The component is then drawn with fake timers, driven by
 * pointer events and clicks, and its popover is looked up in the whole document.
 */
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../shell/window-providers';
import { reasonPlace } from './reason-place';
import { StatusBadgeComponent } from './status-badge';
import { statusText } from './status-text';
import { statusTone } from './status-tone';

// The lookup upper-cases the status first, so "Up" finds UP. EXECUTING and the empty string are in
// no list and fall back to info.
it('finds the tone of a status in any case', () => {
  expect(['failed', 'PAUSED_SCHEDULE', 'Up', 'EXECUTING', ''].map(statusTone)).toEqual([
    'danger',
    'warning',
    'success',
    'info',
    'info',
  ]);
});

// Abbreviations are put back into capitals after the whole text was lower-cased: "ai prompt
// analysis" becomes "AI prompt analysis". Only then is the first letter raised.
it('writes a status as people do', () => {
  expect(['GENERATING_TASKS', 'AI_PROMPT_ANALYSIS', 'failed'].map(statusText)).toEqual([
    'Generating tasks',
    'AI prompt analysis',
    'Failed',
  ]);
});

describe('reasonPlace', () => {
  const badge = (left: number, top: number) => ({ left, width: 60, top, bottom: top + 20 });

  // In the first row the middle is 500 + 30 = 530, so left is 530 - 232 = 298 and the arrow 530 -
  // 298 - 5 = 227. In the second only 900 - 880 - 8 = 12 px remain below, so it goes above. The
  // third has 400 - 24 = 376 px of width, and its arrow of 13 is raised to 14. In the fourth, left
  // is held at 1200 - 12 - 464 = 724 and the arrow at 464 - 24 = 440.
  it.each([
    [badge(500, 200), 1200, { left: 298, width: 464, arrow: 227, isAbove: false }],
    [badge(500, 860), 1200, { left: 298, width: 464, arrow: 227, isAbove: true }],
    [badge(0, 200), 400, { left: 12, width: 376, arrow: 14, isAbove: false }],
    [badge(1150, 200), 1200, { left: 724, width: 464, arrow: 440, isAbove: false }],
  ])('for %j in a window %i px wide', (rect, width, place) => {
    expect(reasonPlace(rect, { width, height: 900 })).toMatchObject(place);
  });
});

describe('qx-status-badge', () => {
  beforeEach(() => vi.useFakeTimers());

  afterEach(() => {
    vi.unstubAllGlobals();
    // The copy test assigns execCommand to the document itself, which unstubAllGlobals does not
    // undo.
    Reflect.deleteProperty(document, 'execCommand');
    vi.useRealTimers();
  });

  function draw(inputs: Record<string, unknown>) {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(StatusBadgeComponent);
    const set = (values: Record<string, unknown>) => {
      for (const [name, value] of Object.entries(values))
        fixture.componentRef.setInput(name, value);
      fixture.detectChanges();
    };
    set(inputs);
    const badge = (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('.badge')!;
    // A function, because the popover comes and goes: each call looks for the element that is
    // there now, also outside the fixture.
    const reason = () => document.querySelector<HTMLElement>('[role=tooltip]');
    return { fixture, set, badge, reason };
  }

  it('shows the reason while the pointer is on the badge or on the reason', () => {
    const { badge, reason } = draw({ status: 'CANCELLED', reason: ' Stopped by you ' });
    badge.dispatchEvent(new Event('pointerenter'));
    expect(reason()?.querySelector('strong')?.textContent.trim()).toBe('Cancellation reason');
    expect(reason()?.querySelector('p')?.textContent).toBe('Stopped by you');
    badge.dispatchEvent(new Event('pointerleave'));
    // 100 ms is within the 160 ms that hideSoon waits, so entering the reason still comes in time
    // to keep it open. The 1000 ms after that would have closed it otherwise.
    vi.advanceTimersByTime(100);
    reason()?.dispatchEvent(new Event('pointerenter'));
    vi.advanceTimersByTime(1000);
    expect(reason()).not.toBeNull();
    reason()?.dispatchEvent(new Event('pointerleave'));
    vi.advanceTimersByTime(160);
    expect(reason()).toBeNull();
  });

  it('has nothing to show for a blank reason', () => {
    const { badge, reason } = draw({ status: 'FAILED', reason: '  ' });
    badge.dispatchEvent(new Event('pointerenter'));
    expect(reason()).toBeNull();
  });

  it('says that it copied only when it did, and only of this reason', async () => {
    // Each way to copy that is set up here refuses at first. Later only writeClipboard is changed
    // to succeed.
    const writeClipboard = vi.fn(async () => false);
    vi.stubGlobal('orvane', { writeClipboard });
    vi.stubGlobal('isSecureContext', false);
    document.execCommand = () => false;
    const { fixture, set, badge, reason } = draw({ status: 'FAILED', reason: 'Out of memory' });
    badge.dispatchEvent(new Event('pointerenter'));
    const button = reason()?.querySelector('button');
    const copy = async () => {
      button?.click();
      // The async variant also lets pending promises settle, which the awaited copy needs. 10 ms
      // is far below the 1600 ms after which "Copied" goes away again.
      await vi.advanceTimersByTimeAsync(10);
      fixture.detectChanges();
      return button?.textContent.trim();
    };
    expect(await copy()).toBe('Copy');
    writeClipboard.mockResolvedValue(true);
    expect(await copy()).toBe('Copied');
    // No time passes here, so it is the new reason and not the timer that takes "Copied" back.
    set({ reason: 'Out of disk space' });
    expect(button?.textContent.trim()).toBe('Copy');
  });
});
