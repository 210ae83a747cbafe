import {
  Component,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import type { UserView } from '#shared/records/chat-coding';

import { TaskSteering } from '../../kit/activity/task-steering';
import { IconComponent } from '../../kit/icon/icon';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';
import { ProjectBuildStripComponent } from './chat/build/project-build-strip';
import type { AgentChange } from './chat/messages/file-change';
import type { VibePrompt } from './chat/vibe-chat';
import { VibeComposerComponent } from './chat/vibe-composer';
import { VibeSessionService } from './chat/vibe-session';
import { IdeWorkspaceService } from './ide/ide-workspace';
import { WorkspaceTask } from './workspace-task';

/** The agent beside the code: the chat, and the build of the project that the workspace belongs to. */
@Component({
  selector: 'qx-vibe-column',
  imports: [IconComponent, ProjectBuildStripComponent, VibeComposerComponent],
  templateUrl: './vibe-column.html',
  styleUrl: './vibe-column.css',
})
export class VibeColumnComponent {
  readonly taskId = input.required<string>();
  /** The agent reads the files from disk. */
  readonly saveOpenFiles = input.required<() => Promise<unknown>>();
  readonly userView = input.required<() => UserView | undefined>();
  readonly openFile = output<string>();
  readonly openChanges = output<AgentChange>();

  protected readonly ide = inject(IdeWorkspaceService);
  protected readonly chat = inject(VibeSessionService);
  protected readonly task = inject(WorkspaceTask);
  private readonly tasks = inject(TaskStore);
  private readonly steering = inject(TaskSteering);
  private readonly toasts = inject(ToastService);
  private readonly composer = viewChild.required(VibeComposerComponent);

  protected readonly projectBuilding = signal(false);

  constructor() {
    effect(() => {
      if (this.chat.scrollRequest() > 0) untracked(() => this.composer().scrollVibe());
    });
    effect(() => {
      const isRunning = this.task.isRunning();
      untracked(() => this.chat.holdForWorkflowRun(isRunning));
    });
  }

  /** Answers false when no file is open. */
  insertActiveFile(): boolean {
    if (this.ide.activePath() === null) return false;
    this.composer().insertActiveFileContext();
    return true;
  }

  /** Puts the text of a file into the field for the next prompt. */
  async addFile(path: string): Promise<void> {
    await this.toasts.orTell('File Reference Failed', async () => {
      const { encoding, kind, content } = await this.tasks.readFile(this.taskId(), path);
      if (!encoding) {
        this.toasts.error(
          'File Reference',
          `${path} is a ${kind} file — only text files can be added to the chat.`,
        );
        return;
      }
      const text = `Please review this file \`${path}\`:\n\`\`\`\n${content}\n\`\`\`\n`;
      this.composer().draft.update((draft) => (draft ? `${draft}\n${text}` : text));
      this.composer().focusInput();
    });
  }

  /** What could not be saved was told, and is no reason to lose the prompt. */
  protected async send(prompt: VibePrompt): Promise<void> {
    const view = this.userView()();
    await this.saveOpenFiles()();
    await this.chat.submit({ ...prompt, view });
  }

  protected retry(text: string): void {
    void this.send({ text, attachments: [], providerId: null, model: null });
  }

  /** Stops whoever is at work: the agent of the chat, or else the run of the task. */
  protected stop(): void {
    if (this.chat.busy() || !this.task.isRunning()) void this.chat.cancel();
    else {
      this.chat.pauseQueue();
      void this.steering.cancel(this.taskId());
    }
  }

  protected async rollBack(commit: string): Promise<void> {
    await this.toasts.orTell('Nothing Undone', async () => {
      const left = await this.chat.restore(commit);
      if (left.length > 0) this.toasts.warning('Some Files Stayed as They Were', left.join('\n'));
      else this.toasts.success('Files Restored');
    });
  }
}
