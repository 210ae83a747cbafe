import { DestroyRef, type Signal, inject, signal } from '@angular/core';

/** The time in epoch milliseconds. It moves on each second for as long as the caller lives. */
export function tickingClock(): Signal<number> {
  const now = signal(Date.now());
  const timer = setInterval(() => now.set(Date.now()), 1000);
  inject(DestroyRef).onDestroy(() => clearInterval(timer));
  return now.asReadonly();
}
