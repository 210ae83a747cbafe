import { Component, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';

import { IconComponent } from '../../../kit/icon/icon';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import { SettingRowComponent } from '../rows/setting-row';

/** The folder of new workspaces. Another one counts from the next start on. */
@Component({
  selector: 'qx-workspace-root',
  imports: [FieldErrorComponent, IconComponent, SettingRowComponent],
  template: `
    <qx-setting-row name="workspaceRoot">
      <strong below class="qx-mono">{{ current() }}</strong>
      <qx-field-error below [message]="error()" />
      <div class="actions">
        @if (root()?.isDefault === false) {
          <button
            type="button"
            class="qx-button qx-button-ghost"
            [attr.aria-disabled]="busy()"
            (click)="useDefault()"
          >
            Use default
          </button>
        }
        <button type="button" class="qx-button" [attr.aria-disabled]="busy()" (click)="choose()">
          {{ busy() ? 'Checking…' : 'Change…' }}
        </button>
      </div>
    </qx-setting-row>
    @if (pending()) {
      <p class="qx-note qx-tone-info" role="status">
        <qx-icon name="info" [size]="15" />
        <span>
          New workspaces will be made in <strong>{{ pending() }}</strong> when Orvane has restarted.
          Those of earlier tasks stay where they are.
        </span>
        <button type="button" class="qx-button qx-button-small" (click)="restart()">
          Restart now
        </button>
      </p>
    }
  `,
  styles: `
    strong {
      font-weight: 600;
      overflow-wrap: anywhere;
    }

    .actions {
      display: flex;
      gap: var(--qx-space-2);
    }

    .qx-note {
      align-items: center;
      margin: 0 var(--qx-space-4) var(--qx-space-4);
    }

    .qx-note > span {
      flex: 1;
    }
  `,
})
export class WorkspaceRootComponent {
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(SettingsStore);
  private readonly toasts = inject(ToastService);

  protected readonly root = signal<AnswerOf<typeof IPC.settings.workspaceRootInfo> | null>(null);
  protected readonly current = computed(
    () => this.root()?.current || this.store.settings()?.workspaceRoot || '',
  );
  protected readonly pending = signal('');
  protected readonly error = signal('');
  protected readonly busy = signal(false);

  constructor() {
    void this.load();
  }

  private async load(): Promise<void> {
    // Without an answer, the row shows the folder that the settings name.
    this.root.set(await this.ipc.invoke(IPC.settings.workspaceRootInfo).catch(() => null));
  }

  protected choose(): Promise<void> {
    return this.move(async () => {
      const { path, error } = await this.ipc.invoke(IPC.settings.pickWorkspaceRoot);
      if (path !== null && error) throw new Error(error);
      return path;
    });
  }

  protected useDefault(): Promise<void> {
    return this.move(async () => 'default');
  }

  /** Nothing is moved where the user has chosen nothing. */
  private async move(choose: () => Promise<string | null>): Promise<void> {
    const tell = (error: unknown) =>
      this.error.set(failureText(error, 'The folder could not be changed.'));
    await this.toasts.once(this.busy, tell, async () => {
      this.error.set('');
      const choice = await choose();
      if (choice === null) return;
      const path = choice === 'default' ? null : choice;
      const stored = await this.ipc.invoke(IPC.settings.setWorkspaceRoot, { path });
      this.pending.set(stored.path);
    });
  }

  protected async restart(): Promise<void> {
    try {
      await this.ipc.invoke(IPC.settings.restartApp);
    } catch (error) {
      this.error.set(failureText(error, 'Orvane could not restart. Quit it and start it again.'));
    }
  }
}
