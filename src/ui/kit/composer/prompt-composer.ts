import {
  Component,
  DestroyRef,
  type ElementRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  model,
  output,
  viewChild,
} from '@angular/core';

import type { Attachment } from '#shared/records/attachment';
import type { MentionKind } from '#shared/records/mention';
import type { AgentPurpose } from '#shared/records/provider';

import type { ApprovalMode } from '../agent/approval-modes';
import { IconComponent } from '../icon/icon';
import { AgentChoiceComponent, type ProviderPreference } from './agent-choice';
import { AttachmentChipsComponent } from './attachments/attachment-chips';
import {
  type ComposerAttachment,
  fromWireAttachment,
  isSameContent,
  toWireAttachment,
} from './attachments/composer-attachment';
import { FileIntakeDirective } from './attachments/file-intake';
import { PromptFiles } from './attachments/prompt-files';
import { ComposerToolsComponent } from './composer-tools';
import { writeFieldText } from './field-text';
import { MentionChipsComponent } from './mentions/mention-chips';
import { MentionMenuComponent } from './mentions/mention-menu';
import { MentionPickerState } from './mentions/mention-picker-state';
import { MentionReferenceService } from './mentions/mention-reference-service';

/** From here on the counter warns. */
const LONG_TEXT = 10_000;

/**
 * The field in which every prompt is written, with all that goes along: files, "@" references, agent,
 * model and approval mode. Its owner has the button that sends, and sends `expandedValue()`: only
 * there does the agent learn what the references stand for.
 */
@Component({
  selector: 'qx-prompt-composer',
  imports: [
    AgentChoiceComponent,
    AttachmentChipsComponent,
    ComposerToolsComponent,
    FileIntakeDirective,
    IconComponent,
    MentionChipsComponent,
    MentionMenuComponent,
  ],
  templateUrl: './prompt-composer.html',
  styleUrls: ['./prompt-box.css', './prompt-composer.css'],
})
export class PromptComposerComponent {
  private readonly owner = inject(DestroyRef);

  readonly value = input('');
  /** Files that already belong to the work. */
  readonly attachedFiles = input<readonly Attachment[] | null>();
  /** An owner that has no use for files must not let the user add any. */
  readonly takesFiles = input(true);
  /** Null stands for "Auto", here and for the model. */
  readonly providerId = model<string | null>(null);
  readonly model = model<string | null>(null);
  readonly purpose = input<AgentPurpose>('automation');
  /** The agents to offer, as long as one of them can do the work. */
  readonly providerPreference = input<ProviderPreference | null>(null);
  readonly showApprovalMode = input(false, { transform: booleanAttribute });
  /** Null leaves it to the agent's policy. */
  readonly approvalMode = model<ApprovalMode | null>(null);
  readonly placeholder = input('Describe what should be implemented...');
  readonly rows = input(4);
  readonly invalid = input(false, { transform: booleanAttribute });
  /** What "@" offers; null for all kinds. */
  readonly mentionKinds = input<readonly MentionKind[] | null>(null);
  /** For the `for` of a label. */
  readonly fieldId = input('');

  /** Text and files are told together, whichever of them changed. */
  readonly valueChange = output<string>();
  readonly attachmentsChange = output<Attachment[]>();

  private readonly field = viewChild.required<ElementRef<HTMLTextAreaElement>>('field');
  protected readonly menu = viewChild(MentionMenuComponent);

  protected readonly draftValue = linkedSignal(() => this.value());
  protected readonly isLong = computed(() => this.draftValue().length > LONG_TEXT);

  private readonly attachments = linkedSignal<
    readonly Attachment[] | null | undefined,
    readonly ComposerAttachment[]
  >({
    source: this.attachedFiles,
    computation: (files, previous) => {
      const current = previous?.value ?? [];
      // An owner that keeps the files gives back what it was told.
      return !files || isSameContent(files, current) ? current : files.map(fromWireAttachment);
    },
  });
  private readonly wireAttachments = computed(() => this.attachments().map(toWireAttachment));
  protected readonly files = new PromptFiles(this.attachments, () => this.emitValue());

  protected readonly mentions = new MentionPickerState(
    inject(MentionReferenceService),
    () => this.mentionKinds(),
    (text, caret) => this.write(text, caret),
  );

  constructor() {
    // Whoever changed the text, the user or the owner.
    afterRenderEffect(() => {
      this.draftValue();
      this.mentions.follow(this.field().nativeElement);
    });
    // What is made until the next prompt is written can be named in it.
    this.owner.onDestroy(() => this.mentions.reset());
  }

  /**
   * The prompt for the agent: the text, and what its references stand for. Once it is there, the
   * owner was told of all files. Never fails.
   */
  async expandedValue(): Promise<string> {
    await this.files.whenRead();
    return this.mentions.expand(this.draftValue());
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  protected onInput(): void {
    this.draftValue.set(this.field().nativeElement.value);
    this.emitValue();
  }

  protected onKeydown(event: KeyboardEvent): void {
    // A key that the menu uses does nothing to the dialog around the composer.
    if (this.mentions.handleKeydown(event, this.menu())) event.stopPropagation();
  }

  protected addFiles(files: readonly File[]): void {
    if (this.takesFiles()) void this.files.add(files);
  }

  protected removeFile(file: ComposerAttachment): void {
    this.files.remove(file);
    if (this.files.list().length === 0) this.focus();
  }

  /** The field reports the text with its "input" event, as if the user had typed it. */
  protected write(text: string, caret?: number): void {
    writeFieldText(this.field().nativeElement, text, caret);
  }

  private emitValue(): void {
    if (this.owner.destroyed) return;
    this.valueChange.emit(this.draftValue());
    this.attachmentsChange.emit(this.wireAttachments());
  }
}
