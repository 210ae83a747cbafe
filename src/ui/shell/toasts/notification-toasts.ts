/*
 * Shows the notices of the main process and those that the window raises itself. Events are handed
 * to the toast service, which owns the list, and the template draws whatever that list holds.
 * Dismissing, by the button or by following the link, goes back to the service by the toast's id.
 * The component moves its own element to the end of the body after the first render.
 */
import {
  Component,
  DOCUMENT,
  DestroyRef,
  ElementRef,
  afterNextRender,
  inject,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC_EVENTS } from '#shared/channels';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import type { IconName } from '../../kit/icon/icons';
import { IpcClient } from '../../services/ipc-client';
import { type ToastLevel, ToastService } from '../../services/toast';

/**
 * Typed over all levels, so a new level does not compile until it has an icon here.
 */
const icons: Record<ToastLevel, IconName> = {
  success: 'check-circle',
  error: 'alert',
  warning: 'warning',
  info: 'info',
};

/** The short notices of the window, over everything else. Screen readers read them out. */
@Component({
  selector: 'qx-notification-toasts',
  imports: [IconButtonComponent, IconComponent, RouterLink],
  host: { 'aria-live': 'polite' },
  template: `
    @for (toast of toasts.toasts(); track toast.id) {
      <article
        [class]="'qx-tone-' + (toast.level === 'error' ? 'danger' : toast.level)"
        animate.enter="enter"
        animate.leave="leave"
      >
        <qx-icon [name]="iconFor(toast.level)" [size]="18" />
        <div>
          <strong>{{ toast.title }}</strong>
          @if (toast.body) {
            <p>{{ toast.body }}</p>
          }
          @if (toast.link; as link) {
            <a [routerLink]="link.path" (click)="toasts.dismiss(toast.id)">{{ link.label }}</a>
          }
        </div>
        <button
          qxIconButton="x"
          label="Dismiss"
          small
          [size]="15"
          (click)="toasts.dismiss(toast.id)"
        ></button>
      </article>
    }
  `,
  styleUrl: './notification-toasts.css',
})
export class NotificationToastsComponent {
  protected readonly toasts = inject(ToastService);

  constructor() {
    const { body } = inject(DOCUMENT);
    // The host element itself is moved, not a copy, so its bindings and the live region go with
    // it.
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Listens from construction on, so a notice that comes before the first render is already in
    // the list when it is drawn.
    const stop = inject(IpcClient).on(IPC_EVENTS.notification, ({ title, body, level, link }) =>
      this.toasts.show(title, body, level, link),
    );
    // Ends the subscription with the component; otherwise its handler would go on feeding the
    // service.
    inject(DestroyRef).onDestroy(stop);
    // An open dialog hides the application's root from screen readers, and all that is in it.
    afterNextRender({ write: () => body.append(element) });
  }

  protected iconFor(level: ToastLevel): IconName {
    return icons[level];
  }
}
