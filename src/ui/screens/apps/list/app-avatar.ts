import { Component, computed, input } from '@angular/core';

/** From the upper left to the lower right. All are dark enough for white letters. */
const GRADIENTS = [
  ['#3b82f6', '#1d4ed8'],
  ['#10b981', '#047857'],
  ['#8b5cf6', '#6d28d9'],
  ['#f59e0b', '#b45309'],
  ['#ec4899', '#be185d'],
  ['#06b6d4', '#0e7490'],
  ['#f43f5e', '#be123c'],
  ['#14b8a6', '#0f766e'],
] as const;

/** Depends on the name alone, so that people know an app by its colours. */
export function getAppGradient(name: string): string {
  let hash = 0;
  // The sum itself is never cut to 32 bits: earlier versions gave these colours.
  for (let at = 0; at < name.length; at++) hash = name.charCodeAt(at) + ((hash << 5) - hash);
  const [from, to] = GRADIENTS[Math.abs(hash) % GRADIENTS.length] ?? GRADIENTS[0];
  return `linear-gradient(135deg, ${from}, ${to})`;
}

/** The first letters of the first two words: "TT" for "Task Tracker". */
export function initialsOf(name: string): string {
  const words = name.match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu) ?? [];
  return words
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0) ?? 0).toUpperCase())
    .join('');
}

/** Stands for an app wherever it is offered. */
@Component({
  selector: 'qx-app-avatar',
  host: { 'aria-hidden': 'true', '[style.background]': 'gradient()' },
  template: `{{ initials() }}`,
  styles: `
    :host {
      display: grid;
      flex: none;
      width: var(--avatar-size, 2.75rem);
      height: var(--avatar-size, 2.75rem);
      place-items: center;
      border-radius: 28%;
      box-shadow: inset 0 0 0 1px rgb(255 255 255 / 14%);
      color: #fff;
      font-size: calc(var(--avatar-size, 2.75rem) * 0.36);
      font-weight: 600;
      letter-spacing: 0.02em;
      user-select: none;
    }
  `,
})
export class AppAvatarComponent {
  readonly name = input.required<string>();

  protected readonly gradient = computed(() => getAppGradient(this.name()));
  protected readonly initials = computed(() => initialsOf(this.name()));
}
