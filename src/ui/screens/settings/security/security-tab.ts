import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { GovernanceSectionComponent } from '../governance/governance-section';
import { PageStatus } from '../page-status';
import { SettingRowComponent } from '../rows/setting-row';
import { SettingsForm } from '../settings-form';
import { WorkspaceRootComponent } from './workspace-root';

const SAFEGUARDS = [
  { icon: 'shield', text: 'Context isolation, sandbox & CSP enabled' },
  { icon: 'key', text: 'API keys encrypted with AES-256-GCM' },
  { icon: 'folder', text: 'Workspace path isolation enforced' },
  { icon: 'lock', text: 'All IPC validated against an allow-list' },
] as const;

@Component({
  selector: 'qx-security-tab',
  imports: [GovernanceSectionComponent, IconComponent, SettingRowComponent, WorkspaceRootComponent],
  template: `
    <header class="head">
      <div>
        <h2>Security</h2>
        <p>Runtime safeguards and workspace isolation status.</p>
      </div>
    </header>
    <section class="group">
      <ul class="safeguards">
        @for (safeguard of safeguards; track safeguard.text) {
          <li>
            <qx-icon [name]="safeguard.icon" [size]="14" />
            {{ safeguard.text }}
          </li>
        }
      </ul>
      <div class="qx-card rows">
        <qx-workspace-root />
        <qx-setting-row name="maskContactDetailsForModel" (changed)="saveMasking()" />
      </div>
    </section>
    <qx-governance-section />
  `,
  styleUrl: '../settings-tab.css',
  styles: `
    .safeguards {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(21rem, 100%), 1fr));
      gap: var(--qx-space-1) var(--qx-space-4);
      margin-bottom: var(--qx-space-2);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }

    li {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
    }
  `,
})
export class SecurityTabComponent {
  private readonly form = inject(SettingsForm);
  private readonly status = inject(PageStatus);

  protected readonly safeguards = SAFEGUARDS;

  /** The box saves itself, so it must not show what was refused. */
  protected async saveMasking(): Promise<void> {
    const isSaved = await this.status.follow(this.form.save('security'), {
      done: 'Saved.',
      failed: 'This could not be saved.',
    });
    if (!isSaved) this.form.forget(['maskContactDetailsForModel']);
  }
}
