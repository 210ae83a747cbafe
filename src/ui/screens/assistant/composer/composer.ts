/*
 * Backs the field for the next message: it gathers the draft, the chat's context, the open chat
 * and the turn limit into signals for the template, and turns key presses into mention picking,
 * sending or recalling earlier questions. What is typed is kept in the injected `Draft`, so it
 * does not depend on this component's life. Sending waits for the attached files and a configured
 * agent, checks again that nothing has changed, and hands the message to `MessageSender`. Draft,
 * history position and mentions are given up only once that reports success.
 */
import {
  Component,
  DestroyRef,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  viewChild,
} from '@angular/core';

import { providerModelsDefaultFirst } from '#shared/ai/model-capabilities';
import { counted } from '#shared/text/counted';

import { providersReadyFor } from '../../../kit/agent/agent-providers';
import { AgentChoiceComponent } from '../../../kit/composer/agent-choice';
import { AttachmentChipsComponent } from '../../../kit/composer/attachments/attachment-chips';
import {
  type ComposerAttachment,
  toWireAttachment,
} from '../../../kit/composer/attachments/composer-attachment';
import { FileIntakeDirective } from '../../../kit/composer/attachments/file-intake';
import { ComposerToolsComponent } from '../../../kit/composer/composer-tools';
import { writeFieldText } from '../../../kit/composer/field-text';
import { MentionChipsComponent } from '../../../kit/composer/mentions/mention-chips';
import { MentionMenuComponent } from '../../../kit/composer/mentions/mention-menu';
import { MentionPickerState } from '../../../kit/composer/mentions/mention-picker-state';
import { MentionReferenceService } from '../../../kit/composer/mentions/mention-reference-service';
import { PromptHistoryNavigator } from '../../../kit/composer/prompt-history-navigator';
import { IconComponent } from '../../../kit/icon/icon';
import { AiAvailabilityService } from '../../../services/ai-availability';
import { ProviderStore } from '../../../services/provider-store';
import { OpenChat } from '../chats/open-chat';
import { ChatContext } from '../context/chat-context';
import { ContextMenuComponent } from '../parts/context-menu/context-menu';
import { ChatTurns } from '../turns/chat-turns';
import { MessageSender } from '../turns/message-sender';
import { TurnLimit } from '../turns/turn-limit';
import { contextCategories } from '../context/context-categories';
import { Draft } from './draft';
import { FolderChipComponent } from './folder-chip';
import { FolderMenuComponent } from './folder-menu';
import { placeholderFor } from './placeholder';
import { type Candidate, smallModelFor } from './small-model';

/** Letters to a token, roughly. */
const TOKEN_LENGTH = 4;

/** The field for the next message, what it is about, and who answers it. */
@Component({
  selector: 'qx-chat-composer',
  imports: [
    AgentChoiceComponent,
    AttachmentChipsComponent,
    ComposerToolsComponent,
    ContextMenuComponent,
    FileIntakeDirective,
    FolderChipComponent,
    FolderMenuComponent,
    IconComponent,
    MentionChipsComponent,
    MentionMenuComponent,
  ],
  templateUrl: './composer.html',
  styleUrls: ['../../../kit/composer/prompt-box.css', './composer.css'],
})
export class ComposerComponent {
  private readonly availability = inject(AiAvailabilityService);
  private readonly agents = inject(ProviderStore);
  private readonly turns = inject(ChatTurns);
  private readonly sender = inject(MessageSender);
  private readonly limit = inject(TurnLimit);
  private readonly owner = inject(DestroyRef);
  protected readonly counted = counted;
  protected readonly chat = inject(OpenChat);
  protected readonly context = inject(ChatContext);
  protected readonly draft = inject(Draft);

  private readonly field = viewChild.required<ElementRef<HTMLTextAreaElement>>('field');
  /**
   * Optional, unlike the field: while the template shows no agent choice this is undefined, and
   * `send` passes null as the approval mode.
   */
  private readonly agent = viewChild(AgentChoiceComponent);
  protected readonly menu = viewChild(MentionMenuComponent);
  private readonly navigator = new PromptHistoryNavigator();
  /**
   * Built with `new`, so Angular does not clean it up; the constructor ties its reset to the
   * component's end. Text that it changes comes back through `write`.
   */
  protected readonly mentions = new MentionPickerState(
    inject(MentionReferenceService),
    () => null,
    (text, caret) => this.write(text, caret),
  );

  private readonly providers = this.agents.providers;
  protected readonly categories = computed(() => contextCategories(this.context, this.providers()));

  /**
   * The size of a model matters only where it has to read documents, so without knowledge, or with
   * a document that answers verbatim, there is no hint. Candidates are listed agent by agent and
   * the first that is large enough is suggested: with a model of 3 billion parameters in use and
   * candidates of 1, 8 and 70, that is the one with 8.
   */
  protected readonly smallModel = computed(() => {
    if (!this.context.hasKnowledge() || this.context.isVerbatim()) return undefined;
    const agents = providersReadyFor(this.providers(), 'assistant', this.providers());
    const candidates = agents.flatMap((agent) =>
      providerModelsDefaultFirst(agent).map((model) => ({ providerId: agent.id, model })),
    );
    return smallModelFor(this.draft.effectiveModel(), candidates);
  });

  protected readonly needsAgent = computed(() => this.availability.isKnownUnconfigured());
  protected readonly isFull = this.limit.isReached;
  protected readonly isAnswering = computed(() => this.turns.isRunning(this.chat.id()));
  protected readonly isStopping = computed(() => this.chat.turn()?.state === 'stopping');
  /**
   * This is what blocks sending and adding files; `isFull` blocks neither by itself.
   */
  protected readonly isClosed = this.limit.takesNothing;
  /**
   * Only spaces count as no text, but a file alone is enough to send.
   */
  private readonly isEmpty = computed(
    () => this.draft.text().trim() === '' && this.draft.files.isEmpty(),
  );
  protected readonly canSend = computed(
    () => !this.isClosed() && !this.isEmpty() && !this.isAnswering() && !this.sender.busy(),
  );
  protected readonly placeholder = computed(() =>
    placeholderFor({
      isFull: this.limit.isReached(),
      needsAgent: this.needsAgent(),
      context: this.context,
    }),
  );
  /**
   * Text and files are summed before rounding up: 10 letters typed and a file of 25 give 35 / 4 =
   * 8.75, so 9. A file without text content adds nothing.
   */
  protected readonly tokens = computed(() => {
    const files = this.draft.files.list().map(({ textContent = '' }) => textContent);
    const letters = [this.draft.text(), ...files].reduce((sum, { length }) => sum + length, 0);
    return Math.ceil(letters / TOKEN_LENGTH);
  });

  constructor() {
    // A failed load is dropped here, as it would otherwise surface as an unhandled rejection.
    if (!this.agents.loaded()) this.agents.load().catch(() => undefined);
    // Whoever changed the text, the user or the page.
    afterRenderEffect(() => {
      // The value is not used; reading it makes the effect run again whenever the text changes.
      this.draft.text();
      this.mentions.follow(this.field().nativeElement);
    });
    this.owner.onDestroy(() => this.mentions.reset());
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** As if the user had typed it: undo brings the old text back. */
  write(text: string, caret?: number): void {
    writeFieldText(this.field().nativeElement, text, caret);
  }

  /**
   * The order counts. The mention menu gets each key first, so an Enter that it handles does not
   * send as well. Keys that belong to an unfinished input method composition are left alone, so
   * confirming a word does not send either. Only then come Enter and the history.
   */
  protected onKeydown(event: KeyboardEvent): void {
    if (this.mentions.handleKeydown(event, this.menu()) || event.isComposing) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      // Without this, the textarea would also add a line break.
      event.preventDefault();
      void this.send();
      return;
    }
    // The empty array makes `flatMap` skip exchanges without a question or with an empty one: "a",
    // "" and "b" become "a" and "b".
    const earlier = this.chat.exchanges().flatMap(({ question }) => question?.text || []);
    const recalled = this.navigator.navigate(event, this.draft.text(), earlier);
    if (recalled.handled) this.draft.text.set(recalled.value);
  }

  protected async send(): Promise<void> {
    if (!this.canSend()) return;
    // Remembered before the first wait, to notice below if another chat has been opened.
    const chat = this.chat.id();
    await this.draft.files.whenRead();
    // If the agent is still not configured, the draft stays as it is.
    if (this.needsAgent() && !(await this.availability.ensureConfigured())) return;
    // Another Enter may have sent it meanwhile. Whoever has gone elsewhere finds it in the field.
    if (this.owner.destroyed || !this.canSend() || this.chat.id() !== chat) return;
    // Read after the waits, so it includes what was typed while files were being read.
    const text = this.draft.text().trim();
    const isSent = await this.sender.send({
      text,
      attachments: this.draft.files.list().map(toWireAttachment),
      mentions: this.mentions.refs(),
      providerId: this.draft.providerId(),
      model: this.draft.model(),
      approvalMode: this.agent()?.modeOfRun() ?? null,
      // A function, so mentions are expanded only when the sender asks for it. They are not reset
      // until `send` has answered.
      expanded: () => this.mentions.expand(text),
    });
    // A message that was not sent stays in the field, with its files and mentions, for another
    // try.
    if (!isSent) return;
    this.draft.clear();
    this.navigator.reset();
    this.mentions.reset();
    // Text that came just before has not been drawn, and would stay.
    if (!this.owner.destroyed) this.field().nativeElement.value = '';
  }

  /**
   * Provider and model are set as a pair, since a model is offered by one particular provider.
   */
  protected use({ providerId, model }: Candidate): void {
    this.draft.providerId.set(providerId);
    this.draft.model.set(model);
    this.focus();
  }

  protected stop(): void {
    const id = this.chat.id();
    // A chat without an id has nothing to stop, yet the focus still returns to the field.
    if (id) void this.turns.stop(id);
    this.focus();
  }

  protected addFiles(files: readonly File[]): void {
    // Files that arrive while the chat takes nothing are ignored.
    if (!this.isClosed()) void this.draft.files.add(files);
  }

  protected removeFile(file: ComposerAttachment): void {
    this.draft.files.remove(file);
    // Focus moves to the field only when the last file is gone, so several can be removed in a
    // row.
    if (this.draft.files.list().length === 0) this.focus();
  }
}
