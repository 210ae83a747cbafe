/*
 * Presents the certification report that ConnectorRelease holds and prepares its permission
 * differences for the template. The changes are computed from the report signal, so they follow
 * each new report. Removing the signature goes the other way: it edits the manifest and then asks
 * for a new certification.
 */
import { Component, computed, inject } from '@angular/core';

import type { PermissionDiff } from '#shared/connectors/manifest/permission-diff';

import { IconComponent } from '../../../../kit/icon/icon';
import { ManifestEditing } from '../manifest-editing';
import { changeManifest } from '../manifest/manifest-text';
import { ConnectorRelease } from './connector-release';

const TONES = { pass: '', warning: 'qx-tone-warning', fail: 'qx-tone-danger' } as const;
const RISK_TONES = { expanded: 'qx-tone-warning', reduced: '', none: '' } as const;

/** What certification found, in its own order. */
@Component({
  selector: 'qx-certification-report',
  imports: [IconComponent],
  templateUrl: './certification-report.html',
  styleUrl: './certification-report.css',
})
export class CertificationReportComponent {
  protected readonly release = inject(ConnectorRelease);
  private readonly manifest = inject(ManifestEditing);
  protected readonly tones = TONES;
  protected readonly riskTones = RISK_TONES;

  protected readonly changes = computed(() => {
    // Stays undefined without a report or without a permissionDiff in it, so the template has one
    // value to test.
    const diff = this.release.report()?.permissionDiff;
    return diff && { diff, figures: figuresOf(diff), notes: notesOf(diff) };
  });

  /** A signature that does not hold would keep the manifest from ever being signed again. */
  protected removeSignature(): void {
    // The change itself does nothing: changeManifest drops the signature from whatever it is given
    // and writes the rest again. This has to precede certify, which reads the manifest text when
    // it runs.
    this.manifest.edit((manifestText) => changeManifest(manifestText, () => undefined));
    void this.release.certify();
  }
}

/**
 * Counts only: two hosts added and one removed read "+2 / −1". Operations have a third figure, for
 * those that changed.
 */
const figuresOf = (diff: PermissionDiff) => [
  { label: 'Hosts', value: `+${diff.addedHosts.length} / −${diff.removedHosts.length}` },
  { label: 'Methods', value: `+${diff.addedMethods.length} / −${diff.removedMethods.length}` },
  {
    label: 'Operations',
    value: `+${diff.addedOperations.length} / −${diff.removedOperations.length} / ~${diff.changedOperations.length}`,
  },
];

/**
 * Sentences about what users would notice, each left out when it does not apply. Removed hosts and
 * methods get no sentence and appear only in the figures.
 */
const notesOf = (diff: PermissionDiff): string[] => [
  ...(diff.addedHosts.length > 0 ? [`It also calls ${diff.addedHosts.join(', ')}.`] : []),
  ...(diff.addedMethods.length > 0
    ? [`It also sends ${diff.addedMethods.join(', ')} requests.`]
    : []),
  ...(diff.authChanged ? ['It signs in another way. Users may have to connect again.'] : []),
  ...(diff.remoteWriteAccessAdded ? ['It can now change remote data.'] : []),
];
