import { Dialog } from '@angular/cdk/dialog';
import { DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';

import { openDialog } from '../../../kit/dialog/open-dialog';
import type { StepDefaults } from './step-defaults';

const DEFAULTS: Readonly<Partial<Record<string, StepDefaults>>> = {
  'git-steps': { title: 'Git steps', place: 'gitSteps' },
  'agentic-coding': { title: 'Coding and builds', place: 'agenticCoding' },
};

/** Opens what the address asks for: "?configure=git-steps" on the page that calls this. */
export function openStepDefaults(): void {
  const [dialog, router, route] = [inject(Dialog), inject(Router), inject(ActivatedRoute)];
  const page = inject(DestroyRef);
  route.queryParamMap.pipe(takeUntilDestroyed()).subscribe(async (query) => {
    const defaults = DEFAULTS[query.get('configure') ?? ''];
    if (!defaults) return;
    // So that the same address opens it again.
    void router.navigate([], {
      relativeTo: route,
      queryParams: { configure: null, setting: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
    const { StepDefaultsDialogComponent } = await import('./step-defaults-dialog');
    // The user may have left the page meanwhile.
    if (page.destroyed) return;
    await openDialog(dialog, StepDefaultsDialogComponent, {
      ariaLabel: defaults.title,
      data: { ...defaults, setting: query.get('setting') ?? undefined } satisfies StepDefaults,
    });
  });
}
