import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IPC } from '#shared/channels';
import { type AssistantMessage, runProblem } from '#shared/records/assistant';

import { CopyTextComponent } from '../../../kit/chat/copy-text';
import { IconComponent } from '../../../kit/icon/icon';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { findCanvas, replyWithCanvas } from '../parts/canvas/canvas-artifact';
import { HtmlCanvasComponent } from '../parts/canvas/html-canvas';
import { ChatRuns } from '../runs/chat-runs';
import { ChatTurns } from '../turns/chat-turns';
import { AnswerTextComponent } from './answer-text';
import { groundingSummary, staleHistoryNotice } from './grounding-summary';

/** An answer, with the page or document that it holds drawn, and where it comes from. */
@Component({
  selector: 'qx-stored-answer',
  imports: [AnswerTextComponent, CopyTextComponent, HtmlCanvasComponent, IconComponent, RouterLink],
  template: `
    @if (notes()?.staleHistoryDropped; as dropped) {
      <p class="remark"><qx-icon name="info" [size]="14" />{{ staleNotice(dropped) }}</p>
    }
    @if (canvas(); as canvas) {
      @if (canvas.leadingText; as text) {
        <qx-answer-text [text]="text" />
      }
      <qx-html-canvas
        [source]="canvas.source"
        [artifactType]="canvas.type"
        [titleText]="canvas.title"
        (settled)="keep($event)"
      />
      @if (canvas.trailingText; as text) {
        <qx-answer-text [text]="text" />
      }
    } @else if (isFailure()) {
      <p class="failure"><qx-icon name="alert" [size]="14" />{{ message().content }}</p>
    } @else {
      <qx-answer-text [text]="message().content" />
    }
    @if (source(); as source) {
      <p class="remark"><qx-icon name="book-open" [size]="14" />{{ source }}</p>
    }
    @if (notes()?.skillsUsed; as skills) {
      <p class="remark">
        <qx-icon name="sparkles" [size]="14" />Followed the
        {{ skills.length === 1 ? 'skill' : 'skills' }} {{ skills.join(', ') }}
      </p>
    }
    <footer>
      <qx-copy-text [text]="message().content" what="answer" />
      @if (message().taskId; as taskId) {
        <a class="qx-button qx-button-ghost qx-button-small" [routerLink]="['/tasks', taskId]">
          <qx-icon name="tasks" [size]="13" />Open task
        </a>
      }
    </footer>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--qx-space-3);
    }

    .remark {
      display: flex;
      align-items: start;
      gap: var(--qx-space-2);
      max-width: 75ch;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .failure {
      display: flex;
      align-items: start;
      gap: var(--qx-space-2);
      max-width: 75ch;
      color: var(--qx-danger);
      overflow-wrap: anywhere;
    }

    :is(.remark, .failure) qx-icon {
      flex: none;
      margin-top: 2px;
    }

    footer {
      display: flex;
      margin-inline-start: calc(-1 * var(--qx-space-2));
      color: var(--qx-text-muted);
    }
  `,
})
export class StoredAnswerComponent {
  private readonly ipc = inject(IpcClient);
  private readonly turns = inject(ChatTurns);
  private readonly runs = inject(ChatRuns);
  private readonly toasts = inject(ToastService);

  readonly message = input.required<AssistantMessage>();

  /** The message of a run says why there is no result. */
  protected readonly isFailure = computed(() => {
    const run = this.runs.find(this.message().taskId);
    return !!run && run.status !== 'COMPLETED' && runProblem(run) === this.message().content;
  });
  protected readonly canvas = computed(() => findCanvas(this.message().content));
  protected readonly notes = computed(() => this.turns.notes().get(this.message().id));
  protected readonly source = computed(() => {
    const grounding = this.notes()?.grounding;
    return grounding && groundingSummary(grounding);
  });
  protected readonly staleNotice = staleHistoryNotice;

  /** Stores what the user made of the page or document. */
  protected async keep(source: string): Promise<void> {
    const canvas = this.canvas();
    const { id } = this.message();
    if (!canvas) return;
    await this.toasts.orTell('Changes Not Kept', async () => {
      const content = replyWithCanvas(canvas, source);
      await this.ipc.invoke(IPC.assistant.messageUpdate, { id, content });
    });
  }
}
