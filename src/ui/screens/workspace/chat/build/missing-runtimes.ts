/*
 * Offers to install the runtimes that a build is missing, one at a time and after a confirmation.
 * The parent binds the list of missing runtimes; each successful installation takes its runtime
 * out of that list, which also tells the parent. The build is not resumed from here.
 */
import { Component, inject, model, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import type { Runtime } from './project-build';

const LABELS: Readonly<Record<Runtime, string>> = { node: 'Node.js', java: 'Java' };
/**
 * Names the publisher twice in the question, as the source of the build and of its checksum. The
 * key type demands an entry here and in LABELS for each new runtime.
 */
const SOURCES: Readonly<Record<Runtime, string>> = { node: 'nodejs.org', java: 'Adoptium' };

/** Installs what a build needs and this computer does not have. */
@Component({
  selector: 'qx-missing-runtimes',
  imports: [IconComponent],
  template: `
    <h3><qx-icon name="download" [size]="14" />A runtime is missing</h3>
    <p>
      Orvane can install it: the official build, checked against its publisher's checksum, into
      Orvane's own folder. No administrator rights needed.
    </p>
    <div class="actions">
      @for (runtime of runtimes(); track runtime) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [disabled]="installing() !== null"
          (click)="install(runtime)"
        >
          {{ runtime === installing() ? 'Installing…' : 'Install ' + labels[runtime] }}
        </button>
      }
    </div>
  `,
  styleUrl: './build-notice.css',
})
export class MissingRuntimesComponent {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);

  /**
   * A model and not an input, because install() writes the shortened list back through the
   * binding.
   */
  readonly runtimes = model.required<readonly Runtime[]>();
  protected readonly labels = LABELS;
  /**
   * Holds which runtime is being installed, or null. Any value locks all the buttons, but just the
   * matching one reads 'Installing…'.
   */
  protected readonly installing = signal<Runtime | null>(null);

  protected async install(runtime: Runtime): Promise<void> {
    if (this.installing()) return;
    const label = LABELS[runtime];
    const source = SOURCES[runtime];
    const isSure = await this.confirmService.confirm({
      title: `Let Orvane install ${label}?`,
      message: `Orvane downloads the official build from ${source}, checks it against the checksum ${source} publishes, and unpacks it into its own folder. No administrator rights are needed and nothing outside Orvane changes. Later builds install missing runtimes without asking.`,
      confirmText: 'Install',
      icon: 'download',
    });
    // The question may have stood open for a while, so it is checked again that no other
    // installation has begun.
    if (!isSure || this.installing()) return;
    // The pair says which signal to hold and with what value while the work runs, as a plain true
    // could not tell the buttons apart.
    await this.toasts.once([this.installing, runtime], 'Runtime not installed', async () => {
      // The one channel serves Java too; tool decides what is installed. The remember flag goes
      // with the last sentence of the question, that later builds install without asking.
      const { version } = await this.ipc.invoke(IPC.project.provisionNodeToolchain, {
        tool: runtime,
        remember: true,
      });
      // Reached only after success: ['node', 'java'] becomes ['java'] once Node.js is in. After a
      // failure the runtime stays listed and its button can be tried again.
      this.runtimes.update((runtimes) => runtimes.filter((each) => each !== runtime));
      this.toasts.success(`Installed ${label} ${version}`, 'Resume the build to continue.');
    });
  }
}
