/*
 * Checks that accessibility preferences travel between the settings channels, the service's signal
 * and the classes on the page's body. A fake bridge stands in for the main process, and each test
 * sets its replies before calling the service. The body is shared by the tests, so its classes are
 * set before each one and cleared afterwards.
 */
import { TestBed } from '@angular/core/testing';

import { DEFAULT_ACCESSIBILITY_PREFERENCES } from '#shared/accessibility';

import { AccessibilityService } from './accessibility';
import { installFakeBridge } from './window-bridge.fixture';

describe('AccessibilityService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let service: AccessibilityService;

  beforeEach(() => {
    bridge = installFakeBridge();
    service = TestBed.inject(AccessibilityService);
    // The theme class must survive, while large-targets must go when the stored preferences do not
    // ask for it.
    document.body.className = 'qx-theme-dark qx-a11y-large-targets';
  });
  afterEach(() => {
    bridge.remove();
    document.body.className = '';
  });

  it('shows the stored preferences on the page, or the defaults when there are none', async () => {
    bridge.answer('settings:get', () => ({
      accessibility: { motion: 'reduce', contrast: 'high' },
    }));
    await service.init();
    // Enhanced focus was not stored; it comes from the defaults that fill the gaps.
    expect([...document.body.classList].sort()).toEqual([
      'qx-a11y-enhanced-focus',
      'qx-a11y-high-contrast',
      'qx-a11y-reduce-motion',
      'qx-theme-dark',
    ]);
    bridge.reply('settings:get', () => ({ ok: false }));
    await service.init();
    expect(service.preferences()).toEqual(DEFAULT_ACCESSIBILITY_PREFERENCES);
  });

  it('goes back to the stored preferences when new ones cannot be saved', async () => {
    bridge.accept('settings:update');
    const wanted = { ...DEFAULT_ACCESSIBILITY_PREFERENCES, largeTargets: true };
    const saved = service.save(wanted);
    // Checked before awaiting, because save applies the preferences ahead of its first await.
    expect(service.preferences()).toEqual(wanted);
    await saved;
    expect(bridge.payloadsOf('settings:update')).toEqual([{ accessibility: wanted }]);

    bridge.answer('settings:update', () => {
      throw new Error('The disk is full.');
    });
    // save runs init again before it rethrows, so the old preferences are back once the rejection
    // arrives.
    await expect(service.save(wanted)).rejects.toThrow('The disk is full.');
    expect(service.preferences().largeTargets).toBe(false);
  });
});
