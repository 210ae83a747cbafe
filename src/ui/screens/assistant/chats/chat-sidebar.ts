/*
 * Shows the stored chats in groups and turns keys, clicks and menu choices into calls on
 * ChatActions, OpenChat and ChatList, whose signals then redraw the rows. Focus moves only after a
 * render, since the element it goes to may not be drawn before. The parent is told through
 * `chosen` when a chat is picked or begun, or when a deletion leaves no row to focus.
 */
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  effect,
  inject,
  Injector,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { AssistantSession } from '#shared/records/assistant';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import { nextInTurn } from '../../../kit/menu/arrow-keys';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { LoaderComponent } from '../../../kit/small/loader';
import { ChatTurns } from '../turns/chat-turns';
import { ChatActions } from './chat-actions';
import { chatGroups } from './chat-groups';
import { ChatList } from './chat-list';
import { OpenChat } from './open-chat';

/** The stored chats. */
@Component({
  selector: 'qx-chat-sidebar',
  imports: [ActionMenuComponent, IconButtonComponent, LoaderComponent],
  templateUrl: './chat-sidebar.html',
  styleUrl: './chat-sidebar.css',
})
export class ChatSidebarComponent {
  protected readonly list = inject(ChatList);
  protected readonly open = inject(OpenChat);
  protected readonly turns = inject(ChatTurns);
  private readonly actions = inject(ChatActions);
  private readonly injector = inject(Injector);

  readonly hide = output();
  /** The user wants to write in a chat. */
  readonly chosen = output();

  private readonly more = viewChild<ElementRef<HTMLElement>>('more');
  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  protected readonly groups = computed(() => chatGroups(this.list.chats()));
  /** The list is one stop of the Tab key. Arrows go on from there. */
  protected readonly tabStop = computed(() => {
    // The row last reached wins over the open chat. An id that is no longer listed finds nothing,
    // so the first row takes over and the list stays reachable.
    const known = this.list.find(this.reachedId()) ?? this.list.find(this.open.id());
    return (known ?? this.list.chats()[0])?.id;
  });
  protected readonly reachedId = signal<string | null>(null);
  /** The chat that is being renamed. */
  protected readonly editedId = signal<string | null>(null);

  constructor() {
    // Scrolling to the end of the list brings the next ones, too.
    effect((onCleanup) => {
      // Read only to run the effect again when the list changes. A new observer reports at once
      // whether its target is in sight, so a short page that leaves the end visible brings the
      // next one; the old observer would see no change and stay silent.
      this.list.chats();
      const more = this.more()?.nativeElement;
      if (!more) return;
      const sight = new IntersectionObserver((entries) => {
        // Several changes can arrive together, and the last entry is the current state.
        if (entries.at(-1)?.isIntersecting) void this.list.loadMore();
      });
      sight.observe(more);
      onCleanup(() => sight.disconnect());
    });
  }

  protected walk(event: KeyboardEvent): void {
    const { key, currentTarget: list, target } = event;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    const isTitle = target instanceof HTMLElement && target.matches('.title');
    // Other keys, and arrows pressed outside a title, keep their usual effect, as this returns
    // before preventDefault.
    if (!step || !isTitle || !(list instanceof HTMLElement)) return;
    event.preventDefault();
    const titles = [...list.querySelectorAll<HTMLElement>('.title')];
    nextInTurn(titles, target, step === 1 ? 1 : -1)?.focus();
  }

  protected menuOf({ isPinned }: AssistantSession): readonly ActionMenuItem[] {
    return [
      { id: 'pin', label: isPinned ? 'Unpin' : 'Pin', icon: 'pin' },
      { id: 'rename', label: 'Rename', icon: 'edit', keys: 'F2' },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        startsGroup: true,
      },
    ];
  }

  protected act(chat: AssistantSession, action: string): void {
    if (action === 'pin') void this.actions.togglePin(chat);
    if (action === 'rename') this.edit(chat);
    if (action === 'delete') void this.remove(chat);
  }

  private async remove(chat: AssistantSession): Promise<void> {
    // Taken before the deletion, while the row still has a place among its neighbours as drawn.
    const chats = this.groups().flatMap((group) => group.chats);
    const place = chats.indexOf(chat);
    // Also false when the user declines, and then focus is not moved from here.
    if (!(await this.actions.remove(chat))) return;
    // Of a, b and c, deleting b leads to c, and deleting c leads back to b.
    const neighbour = chats[place + 1] ?? chats[place - 1];
    if (neighbour) this.focusOn(neighbour);
    else this.chosen.emit();
  }

  /** Once its row is drawn. */
  protected focusOn({ id }: AssistantSession): void {
    // Callers run outside an injection context, where afterNextRender needs the injector handed to
    // it.
    afterNextRender(() => document.getElementById(`chat-${id}`)?.focus(), {
      injector: this.injector,
    });
  }

  protected show({ id }: AssistantSession): void {
    // The chat that is already open is not loaded again, yet choosing it still tells the parent.
    if (id !== this.open.id()) void this.open.open(id);
    this.chosen.emit();
  }

  protected async startNew(): Promise<void> {
    await this.open.startNew();
    this.chosen.emit();
  }

  protected edit({ id }: AssistantSession): void {
    this.editedId.set(id);
    afterNextRender(() => this.field()?.nativeElement.select(), { injector: this.injector });
  }

  /** The field closes first: it is left once, whichever way. */
  protected endEdit(chat: AssistantSession, title?: string): void {
    // A second call for the same edit finds null here, so one edit sends at most one rename.
    if (this.editedId() !== chat.id) return;
    this.editedId.set(null);
    // Without a title the edit was given up. An empty one is passed on, and ChatActions drops it.
    if (title !== undefined) void this.actions.rename(chat, title);
  }
}
