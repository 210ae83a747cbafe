/*
 * Gathers the next prompt with its files, agent, model and approval mode, and hands it to the
 * parent as one object. The draft is shared with the parent through a two-way model, while the
 * files and choices are held here. Sending passes several gates: something to send, no obstacle,
 * files read, an agent configured. Two of these wait, so the first two are checked again before
 * the form is cleared.
 */
import {
  Component,
  DestroyRef,
  type ElementRef,
  computed,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { SkillSummary } from '#shared/skills/skill-summary';

import { APPROVAL_MODE_OPTIONS, type ApprovalMode } from '../../../../kit/agent/approval-modes';
import { AgentChoiceComponent } from '../../../../kit/composer/agent-choice';
import { AttachmentChipsComponent } from '../../../../kit/composer/attachments/attachment-chips';
import {
  type ComposerAttachment,
  toWireAttachment,
} from '../../../../kit/composer/attachments/composer-attachment';
import { FileIntakeDirective } from '../../../../kit/composer/attachments/file-intake';
import { PromptFiles } from '../../../../kit/composer/attachments/prompt-files';
import { ComposerToolsComponent } from '../../../../kit/composer/composer-tools';
import { writeFieldText } from '../../../../kit/composer/field-text';
import { PromptHistoryNavigator } from '../../../../kit/composer/prompt-history-navigator';
import { IconComponent } from '../../../../kit/icon/icon';
import { AiAvailabilityService } from '../../../../services/ai-availability';
import { ProviderStore } from '../../../../services/provider-store';
import { baseName } from '../../base-name';
import type { VibePrompt } from '../vibe-chat';
import { SkillMenuComponent } from '../../../../kit/composer/skills/skill-menu';

const MODE_KEY = 'qx.vibe.approvalMode';
/** What the agent takes at once, in characters. */
const MOST_TEXT = 50_000;

/** The field for the next prompt, and who is to work on it. */
@Component({
  selector: 'qx-vibe-prompt-form',
  imports: [
    AgentChoiceComponent,
    AttachmentChipsComponent,
    ComposerToolsComponent,
    FileIntakeDirective,
    IconComponent,
    SkillMenuComponent,
  ],
  templateUrl: './prompt-form.html',
  styleUrls: ['../../../../kit/composer/prompt-box.css', './prompt-form.css'],
})
export class PromptFormComponent {
  private readonly availability = inject(AiAvailabilityService);
  private readonly agents = inject(ProviderStore);
  private readonly owner = inject(DestroyRef);

  readonly taskId = input.required<string>();
  /** A workflow run of the task is under way. */
  readonly isRunning = input(false);
  /** The agent of the chat is at work. */
  readonly busy = input(false);
  /** No further prompt can wait. */
  readonly queueFull = input(false);
  readonly activePath = input<string | null>(null);
  /** Earlier prompts, the oldest first. */
  readonly history = input<readonly string[]>([]);
  readonly draft = model.required<string>();

  readonly promptSent = output<VibePrompt>();
  readonly stop = output();

  private readonly field = viewChild.required<ElementRef<HTMLTextAreaElement>>('field');
  private readonly agent = viewChild.required(AgentChoiceComponent);
  protected readonly menu = viewChild.required(SkillMenuComponent);
  private readonly navigator = new PromptHistoryNavigator();

  protected readonly files = new PromptFiles();
  protected readonly providerId = signal<string | null>(null);
  protected readonly model = signal<string | null>(null);
  protected readonly approvalMode = signal(readMode());
  protected readonly fileName = computed(() => baseName(this.activePath() ?? ''));
  protected readonly willQueue = computed(() => this.busy() || this.isRunning());
  protected readonly needsAgent = computed(() => this.availability.isKnownUnconfigured());
  protected readonly isEmpty = computed(() => this.draft().trim() === '' && this.files.isEmpty());
  /** Why a prompt that is there cannot be sent. */
  protected readonly obstacle = computed(() => {
    // Measured after trimming, as send trims too: 50,000 characters still pass, 50,001 do not.
    const { length } = this.draft().trim();
    if (length > MOST_TEXT) {
      const most = MOST_TEXT.toLocaleString('en');
      return `This prompt has ${length.toLocaleString('en')} characters, and the agent takes ${most}. Attach long texts as files.`;
    }
    // A full queue only matters to a prompt that would have to wait. The empty string stands for
    // no obstacle, and send relies on its being falsy.
    const waits = this.willQueue() && this.queueFull();
    return waits ? 'The queue is full. Wait until the agent has taken a prompt from it.' : '';
  });
  protected readonly sendHint = computed(() =>
    this.busy() ? 'Add to the queue — runs when the current change finishes' : 'Send',
  );

  constructor() {
    // A failed load is swallowed, so it does not surface as an unhandled rejection.
    if (!this.agents.loaded()) this.agents.load().catch(() => undefined);
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** Names the file that is open in the editor, where the caret stands. */
  insertActiveFile(): void {
    const path = this.activePath();
    if (!path) return;
    // The text comes from the field and not from the draft, because the selection counts positions
    // in the field.
    const { value, selectionStart, selectionEnd } = this.field().nativeElement;
    const before = value.slice(0, selectionStart);
    // A space is added only where the text before the caret does not already end in white space.
    // With "see" before it and a.ts open, start is "see", a space, the path in backticks and a
    // space: 11 characters, so the caret lands at 11.
    const gap = before && !/\s$/.test(before) ? ' ' : '';
    const start = `${before}${gap}\`${path}\` `;
    // Selected text is replaced, as the rest begins at the end of the selection.
    this.write(start + value.slice(selectionEnd), start.length);
  }

  protected onKeydown(event: KeyboardEvent): void {
    // A key that the skill menu uses goes no further. While an input method composes, Enter
    // confirms its characters and must not send the prompt.
    if (this.menu().useKey(event) || event.isComposing) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      // Keeps Enter from also putting a line break into the field.
      event.preventDefault();
      void this.send();
      return;
    }
    // The draft is overwritten only when the navigator took the key; other keys leave it alone.
    const recalled = this.navigator.navigate(event, this.draft(), this.history());
    if (recalled.handled) this.draft.set(recalled.value);
  }

  protected callSkill({ name }: SkillSummary): void {
    // Replaces all that is in the field; the space at the end lets the user type on at once.
    this.write(`/${name} `);
  }

  protected async send(): Promise<void> {
    if (this.isEmpty() || this.obstacle()) return;
    // Files may still be loading when Enter is pressed, and the prompt below takes the list as it
    // is at that moment.
    await this.files.whenRead();
    // If no agent gets configured, sending ends here, with the draft and the files untouched.
    if (this.needsAgent() && !(await this.availability.ensureConfigured())) return;
    // Another Enter may have sent it meanwhile.
    if (this.owner.destroyed || this.isEmpty() || this.obstacle()) return;
    // Collected before the form is cleared, or the prompt would go out empty. Nothing from the
    // check above to the end waits, so a second send cannot come between and finds the form empty.
    const prompt = {
      text: this.draft().trim(),
      attachments: this.files.list().map(toWireAttachment),
      providerId: this.providerId(),
      model: this.model(),
      approvalMode: this.agent().modeOfRun(),
    };
    this.draft.set('');
    // Text that came just before has not been drawn, and would stay.
    this.field().nativeElement.value = '';
    this.files.list.set([]);
    this.navigator.reset();
    this.promptSent.emit(prompt);
  }

  protected removeFile(file: ComposerAttachment): void {
    this.files.remove(file);
    if (this.files.list().length === 0) this.focus();
  }

  protected setApprovalMode(mode: ApprovalMode | null): void {
    // Set before the storage is touched, so the choice holds even where storing throws.
    this.approvalMode.set(mode);
    try {
      // No choice is stored as a missing key, which readMode turns back into null.
      if (mode) localStorage.setItem(MODE_KEY, mode);
      else localStorage.removeItem(MODE_KEY);
    } catch {
      // The mode lasts as long as the view.
    }
  }

  /** As if the user had typed it: undo brings the old text back. */
  protected write(text: string, caret?: number): void {
    writeFieldText(this.field().nativeElement, text, caret);
  }
}

/** What the user has chosen last, in any workspace. */
function readMode(): ApprovalMode | null {
  try {
    const stored = localStorage.getItem(MODE_KEY);
    // A stored value counts only while it is the id of an option; an unknown one, or none, gives
    // null.
    return APPROVAL_MODE_OPTIONS.find(({ id }) => id === stored)?.id ?? null;
  } catch {
    // Access to the storage can itself throw, for example where the browser blocks it. The form
    // then starts without a remembered mode.
    return null;
  }
}
