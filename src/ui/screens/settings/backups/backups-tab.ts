/*
 * Turns the state of the Backups service into rows and menu entries, and sends the user's choices
 * back to it. The component keeps no data itself: rows and menus are computed from the service's
 * signals, so they follow a new list or a change of its busy state. Ids coming from a menu are
 * plain strings and are checked against the known choices before anything is called.
 */
import { Component, computed, inject } from '@angular/core';

import type { BackupManifest } from '#shared/records/backup';

import { IconComponent } from '../../../kit/icon/icon';
import { CardsDirective } from '../../../kit/list/cards';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { PageStateComponent } from '../../../kit/page/page-state';
import { CopyButtonComponent } from '../../../kit/small/copy-button';
import { momentText } from '../../../kit/time/moment-text';
import { Backups } from './backups';
import { RESTORES, restoresOf } from './restores';

/** What goes out and in, beside the two buttons. */
const MORE = {
  'export-settings': {
    label: 'Export Settings',
    icon: 'upload',
    hint: 'Passwords and keys stay here.',
    run: (backups: Backups) => backups.export('settings'),
  },
  'import-copy': {
    label: 'Import Bundle, Keep Both',
    icon: 'copy',
    hint: 'Workflows that are here already stay as they are. Those of the file come beside them.',
    run: (backups: Backups) => backups.import('copy'),
  },
} as const;

/** The restore points, and what goes into and out of the profile. */
@Component({
  selector: 'qx-backups-tab',
  imports: [
    ActionMenuComponent,
    CardsDirective,
    CopyButtonComponent,
    IconComponent,
    PageStateComponent,
  ],
  templateUrl: './backups-tab.html',
  styleUrls: ['../settings-tab.css', './backups-tab.css'],
})
export class BackupsTabComponent {
  protected readonly backups = inject(Backups);

  /**
   * True for any work, whichever backup or button started it, so all menu entries are disabled
   * together.
   */
  protected readonly isBusy = computed(() => this.backups.busy() !== '');
  protected readonly more = computed((): ActionMenuItem[] =>
    Object.entries(MORE).map(([id, { label, icon, hint }]) => ({
      id,
      label,
      icon,
      hint,
      disabled: this.isBusy(),
    })),
  );
  /**
   * Formats each backup once per change and not on every render. It also reads isBusy, so the rows
   * are built again when work starts or ends.
   */
  protected readonly rows = computed(() =>
    this.backups.list().map((backup) => ({
      backup,
      time: momentText(backup.createdAt, 'exact'),
      text: textOf(backup),
      restores: restoresOf(backup).map((id): ActionMenuItem => ({
        id,
        label: RESTORES[id].label,
        disabled: this.isBusy(),
      })),
    })),
  );

  constructor() {
    void this.backups.load();
  }

  /**
   * Compares the id with the keys of MORE, which lets TypeScript narrow the string. A new entry in
   * MORE appears in the menu by itself but does nothing until its id is added here.
   */
  protected runMore(id: string): void {
    if (id === 'export-settings' || id === 'import-copy') void MORE[id].run(this.backups);
  }

  protected restore(backup: BackupManifest, id: string): void {
    // Looks the id up among the restores this backup offers, so an id it does not offer ends here.
    // The busy check matters too: the service opens its confirmation before it claims the busy
    // state.
    const choice = restoresOf(backup).find((each) => each === id);
    if (choice && !this.isBusy()) void this.backups.restore(backup.id, choice);
  }
}

/**
 * Rounds to whole KB: 1,536,000 bytes become "1,500 KB" where the locale separates thousands with
 * a comma.
 */
function textOf({ id, sizeBytes, contents }: BackupManifest): string {
  const size = Math.round(sizeBytes / 1024).toLocaleString();
  return `${size} KB - ${contents.join(', ')} - ${id}`;
}
