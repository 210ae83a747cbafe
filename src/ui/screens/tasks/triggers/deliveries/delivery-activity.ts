import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import {
  type DeliveryStatus,
  MOST_DELIVERY_ATTEMPTS,
  type WebhookDelivery,
} from '#shared/records/webhook';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

import { IconComponent } from '../../../../kit/icon/icon';
import { MomentPipe } from '../../../../kit/time/moment';
import { TriggerActions } from '../trigger-actions';
import { TriggerStore } from '../trigger-store';

const STATUSES: Readonly<
  Record<DeliveryStatus, { readonly label: string; readonly tone: string }>
> = {
  accepted: { label: 'Accepted', tone: 'success' },
  ignored: { label: 'Ignored', tone: 'muted' },
  rejected: { label: 'Rejected', tone: 'warning' },
  'dead-letter': { label: 'Dead letter', tone: 'danger' },
};

/** What services sent lately, and what came of it. */
@Component({
  selector: 'qx-delivery-activity',
  imports: [IconComponent, MomentPipe, RouterLink],
  host: { class: 'qx-card' },
  templateUrl: './delivery-activity.html',
  styleUrl: './delivery-activity.css',
})
export class DeliveryActivityComponent {
  protected readonly actions = inject(TriggerActions);
  protected readonly deliveries = inject(TriggerStore).deliveries;

  protected readonly isOpen = signal(false);
  protected readonly statuses = STATUSES;
  protected readonly sources = WEBHOOK_SERVICES;
  protected readonly mostAttempts = MOST_DELIVERY_ATTEMPTS;

  protected readonly deadLetters = computed(() => this.count('dead-letter'));
  protected readonly summary = computed(
    () =>
      `${this.count('accepted')} accepted · ${this.count('rejected')} rejected · ${this.deadLetters()} dead letter`,
  );

  protected canRetry({ status, attempts }: WebhookDelivery): boolean {
    return status === 'dead-letter' && attempts < MOST_DELIVERY_ATTEMPTS;
  }

  private count(wanted: DeliveryStatus): number {
    return this.deliveries().filter(({ status }) => status === wanted).length;
  }
}
