/*
 * Derives what a card shows from its entry: initials, a line about usage and a class for the tone
 * of its status. It changes nothing itself; usages are shown through ConnectorRemoval, and opening
 * is left to the parent through an output.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import type { ConnectorEntry, ConnectorKind, ConnectorTone } from '../connector-kind';
import { ConnectorRemoval } from '../usages/connector-removal';

/**
 * Typed by tone, so a new tone does not compile until it has a class here.
 */
const TONES: Readonly<Record<ConnectorTone, string>> = {
  danger: 'qx-badge qx-tone-danger',
  warn: 'qx-badge qx-tone-warning',
  muted: 'qx-badge',
  ok: 'quiet',
};

/** One connector, whatever its kind: whether it can be used, where it leads and what uses it. */
@Component({
  selector: 'qx-connector-card',
  imports: [IconComponent],
  host: { '[style.--mark]': 'entry().color' },
  templateUrl: './connector-card.html',
  styleUrl: './connector-card.css',
})
export class ConnectorCardComponent {
  private readonly removal = inject(ConnectorRemoval);

  readonly kind = input.required<ConnectorKind>();
  readonly entry = input.required<ConnectorEntry>();
  readonly opened = output();

  protected readonly tones = TONES;
  protected readonly initials = computed(() => initialsOf(this.entry().name));
  protected readonly usage = computed(() => {
    const { usages } = this.entry();
    return usages?.length ? `Used by ${usages.length}` : 'Not used yet';
  });

  protected showUsages(): void {
    void this.removal.usagesOf(this.entry());
  }
}

/** Of the first two words. */
function initialsOf(name: string): string {
  // Anything but letters and digits parts the words: "my-api 2" gives "MA". A name without either
  // gives no initials.
  const words = name.match(/[\p{L}\p{N}]+/gu) ?? [];
  return words
    .slice(0, 2)
    .map(([first = '']) => first.toUpperCase())
    .join('');
}
