import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, type ParamMap, Router } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { ChatList } from './chats/chat-list';
import { ChatSidebarComponent } from './chats/chat-sidebar';
import { OpenChat } from './chats/open-chat';
import { ComposerComponent } from './composer/composer';
import { ChatContext } from './context/chat-context';
import { LinkTarget } from './context/link-target';
import { ConversationComponent } from './conversation/conversation';
import { WelcomeComponent } from './conversation/welcome';
import { AssistantAppCardComponent } from './parts/app-card/assistant-app-card';
import { AppDock } from './runs/app-dock';
import { TurnLimit } from './turns/turn-limit';

/** The chat in which anything can be asked. */
@Component({
  selector: 'qx-assistant',
  imports: [
    AssistantAppCardComponent,
    ChatSidebarComponent,
    ComposerComponent,
    ConversationComponent,
    IconComponent,
    PageHeaderComponent,
    WelcomeComponent,
  ],
  templateUrl: './assistant.html',
  styleUrl: './assistant.css',
  host: { '(keydown.escape)': 'uncover($event)' },
})
export default class AssistantComponent {
  protected readonly list = inject(ChatList);
  protected readonly chat = inject(OpenChat);
  protected readonly limit = inject(TurnLimit);
  protected readonly context = inject(ChatContext);
  protected readonly dock = inject(AppDock);
  private readonly link = inject(LinkTarget);
  private readonly router = inject(Router);

  protected readonly composer = viewChild.required(ComposerComponent);
  private readonly history = viewChild.required<ElementRef<HTMLElement>>('history');
  protected readonly showsHistory = signal(false);

  /** Nobody has asked or run anything yet: all room is for the form. */
  protected readonly showsForm = computed(
    () => this.chat.isEmpty() && this.context.app() !== undefined && !this.context.appCollapsed(),
  );

  private readonly followsLink = signal(false);
  /** It is known what the page shows first. */
  protected readonly isReady = computed(() => this.chat.hasBegun() && !this.followsLink());

  /** Whether the history lies over the chat, as there is no room for both. */
  private covers = false;
  private readonly resizes = new ResizeObserver(() => this.fitHistory());

  private readonly begun = this.begin();

  constructor() {
    inject(ActivatedRoute)
      .queryParamMap.pipe(takeUntilDestroyed())
      .subscribe((link) => void this.follow(link));
    useScreenKeys({ 'mod+l': () => void this.startNew() });
    const { nativeElement: page } = inject<ElementRef<HTMLElement>>(ElementRef);
    afterNextRender(() => {
      this.composer().focus();
      this.resizes.observe(page);
    });
    inject(DestroyRef).onDestroy(() => {
      this.resizes.disconnect();
      // The form has taken them, and its draft has what was changed since.
      this.context.appPrefill.set(null);
    });
  }

  private async begin(): Promise<void> {
    this.context.load();
    await this.list.refresh();
    await this.chat.begin();
    await this.context.ready;
  }

  private async follow(link: ParamMap): Promise<void> {
    if (link.keys.length === 0) return;
    this.followsLink.set(true);
    await this.begun;
    await this.link.apply(link).finally(() => this.followsLink.set(false));
    // Whoever comes back to this page goes on where they were.
    await this.router.navigate([], { replaceUrl: true });
  }

  protected write(): void {
    if (this.coversChat()) this.showsHistory.set(false);
    this.composer().focus();
  }

  /** A menu or a field in it may have used the key. */
  protected uncover({ defaultPrevented }: Event): void {
    if (!defaultPrevented && this.showsHistory() && this.coversChat()) this.write();
  }

  /** Closes the history when the window has become too narrow for it. */
  private fitHistory(): void {
    const covers = this.coversChat();
    if (covers && !this.covers) this.showsHistory.set(false);
    this.covers = covers;
  }

  private coversChat(): boolean {
    return getComputedStyle(this.history().nativeElement).position === 'absolute';
  }

  protected async startNew(): Promise<void> {
    await this.chat.startNew();
    this.composer().focus();
  }
}
