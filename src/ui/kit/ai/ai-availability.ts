import { Directive, ElementRef, computed, inject } from '@angular/core';

import { AiAvailabilityService } from '../../services/ai-availability';
import { ProviderStore } from '../../services/provider-store';

/**
 * For a button or link that starts AI work. While no AI agent is configured the element looks
 * inactive, and a click leads to the set-up instead of running the element's own action.
 */
@Directive({
  selector: '[qxAiAvailability]',
  host: {
    '[class.qx-ai-disabled]': 'missing()',
    '[attr.title]': 'hint()',
  },
})
export class AiAvailabilityDirective {
  private readonly availability = inject(AiAvailabilityService);

  protected readonly missing = computed(() => this.availability.isKnownUnconfigured());
  protected readonly hint = computed(() =>
    this.missing()
      ? 'AI is unavailable. Configure an AI agent and test it to verify a working model.'
      : null,
  );

  constructor() {
    const agents = inject(ProviderStore);
    if (agents.providers().length === 0) agents.load().catch(() => undefined);
    // Before the element's own listeners, which must not run. They end with the element.
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener(
      'click',
      (event) => {
        if (!this.missing()) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        void this.availability.ensureConfigured();
      },
      { capture: true },
    );
  }
}
