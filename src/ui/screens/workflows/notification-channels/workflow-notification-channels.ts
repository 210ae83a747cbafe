/*
 * Lets the user edit the email and webhook channels on one screen, with the edits held in a
 * `ChannelEditing` that the component provides for itself. The constructor registers the save
 * shortcut, the hold on unsaved edits and the way out by Escape, then starts the loading. Adding a
 * channel and a refused save both end in a move of focus, which waits for the next render because
 * its goal may not be in the DOM before.
 */
import {
  Component,
  ElementRef,
  Injector,
  type Signal,
  afterNextRender,
  computed,
  inject,
  input,
  viewChildren,
} from '@angular/core';
import { Router } from '@angular/router';

import { IconComponent } from '../../../kit/icon/icon';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { PageStateComponent } from '../../../kit/page/page-state';
import { backLinkLabel, safeReturnUrl } from '../../../services/return-link';
import { SettingsStore } from '../../../services/settings-store';
import { holdEdits } from '../../../services/unsaved-edits';
import { ChannelEditing } from './channel-editing';
import { EmailChannelCardComponent } from './email-channel-card';
import { WebhookChannelCardComponent } from './webhook-channel-card';

/** The mailboxes and webhooks that workflows can notify people through. */
@Component({
  selector: 'qx-workflow-notification-channels',
  imports: [
    EmailChannelCardComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    WebhookChannelCardComponent,
  ],
  providers: [ChannelEditing],
  templateUrl: './workflow-notification-channels.html',
  styleUrl: './workflow-notification-channels.css',
})
export default class WorkflowNotificationChannelsComponent {
  protected readonly editing = inject(ChannelEditing);
  private readonly settings = inject(SettingsStore).settings;
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly emailCards = viewChildren(EmailChannelCardComponent);
  private readonly webhookCards = viewChildren(WebhookChannelCardComponent);

  /** The address that the user came from. */
  readonly returnTo = input<string>();
  private readonly returnUrl = computed(() => safeReturnUrl(this.router, this.returnTo()));
  /**
   * The workflow list stands in when there is no usable return address. Escape and `goBack` both
   * read this, so they lead to the same place.
   */
  private readonly listAddress = computed(() => this.returnUrl() ?? '/workflows');
  protected readonly backLabel = computed(() =>
    backLinkLabel(this.router, this.returnUrl(), 'Back to Workflows'),
  );

  /** What is stored, whatever is being edited. */
  protected readonly activeEmailCount = computed(() =>
    countActive(this.settings()?.emailProviders),
  );
  protected readonly activeWebhookCount = computed(() =>
    countActive(this.settings()?.webhookProviders),
  );

  constructor() {
    useScreenKeys({ 'mod+s': () => void this.save() });
    const unsaved = () =>
      this.editing.isChanged() ? 'One of your notification channels' : undefined;
    holdEdits({ unsaved: computed(unsaved) });
    // Gives Escape no address while something is changed, the same condition under which
    // `holdEdits` gets a text.
    escapeLeadsTo(() => (this.editing.isChanged() ? undefined : this.listAddress()));
    void this.editing.load();
  }

  protected async save(): Promise<void> {
    await this.editing.save();
    if (!this.editing.isRefused()) return;
    // Runs after an `await`, outside any injection context, so `afterNextRender` needs the
    // injector handed to it. The query waits for the render that marks the refused fields.
    afterNextRender(() => this.element.querySelector<HTMLElement>('[aria-invalid=true]')?.focus(), {
      injector: this.injector,
    });
  }

  protected addEmail(): void {
    this.editing.addEmail();
    this.goToLast(this.emailCards);
  }

  protected addWebhook(): void {
    this.editing.addWebhook();
    this.goToLast(this.webhookCards);
  }

  /**
   * Takes the query signal and not its value: the new card joins the query only when it is
   * rendered, so a list read now would end with the card before it. Relies on a new channel being
   * rendered last. Without cards nothing is focused.
   */
  private goToLast(cards: Signal<readonly { focus(): void }[]>): void {
    afterNextRender(() => cards().at(-1)?.focus(), { injector: this.injector });
  }

  protected async goBack(): Promise<void> {
    await this.router.navigateByUrl(this.listAddress());
  }
}

/**
 * The default makes settings that are not there yet count as 0. Three providers with one disabled
 * give 2.
 */
const countActive = (providers: readonly { readonly enabled: boolean }[] = []): number =>
  providers.filter(({ enabled }) => enabled).length;
