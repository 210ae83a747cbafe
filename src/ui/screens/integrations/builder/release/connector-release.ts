/*
 * Takes the edited manifest through its test, certification, signing, export and installation,
 * each as a request over IPC. Signing needs a certifiable report, and export and installation need
 * a signed package. Each step takes its text before it waits, since the editor can change
 * meanwhile, and the computed signals compare that text with the current one to tell what is out
 * of date. The certify, sign, export and install steps share the busy signal through toasts.once.
 */
import { Injectable, computed, inject, linkedSignal, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectionProbeResult } from '#shared/records/api-document';
import type {
  ConnectorCertificationReport,
  ConnectorReview,
  PublisherKeyStatus,
  SignedConnectorPackage,
} from '#shared/records/connector-package';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';
import { shortHash } from '../../../workflows/release/short-hash';
import { ManifestEditing } from '../manifest-editing';

type Work = 'certify' | 'sign' | 'export' | 'install';

/** What becomes of a manifest: it is tested, certified, signed, and then exported or installed. */
@Injectable()
export class ConnectorRelease {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly manifest = inject(ManifestEditing);
  private readonly keyRequest = new LatestRequest();

  /** The manifest of the release before, to compare with. */
  readonly baselineText = signal('');
  readonly keyId = signal('local-release');
  readonly keyStatus = signal<PublisherKeyStatus | undefined>(undefined);

  /**
   * The result is stored with the text it was obtained for, so connectionTest can hide it after an
   * edit and show it again if the edit is undone.
   */
  private readonly probe = signal<
    { readonly of: string; readonly result: ConnectionProbeResult } | undefined
  >(undefined);
  /** Only as long as it is about what stands there. */
  readonly connectionTest = computed(() => {
    const probe = this.probe();
    return probe?.of === this.manifest.manifestText() ? probe.result : undefined;
  });
  readonly testingConnection = signal(false);

  readonly busy = signal<Work | undefined>(undefined);
  /**
   * Stays after an ordinary edit, when isReportOld marks it instead.
   */
  readonly report = this.forThisManifest<ConnectorCertificationReport>();
  readonly certificationError = this.forThisManifest<string>();
  private readonly certifiedText = signal('');
  /** The manifest was changed after its certification. */
  readonly isReportOld = computed(() => this.certifiedText() !== this.manifest.manifestText());
  /** This very text is exported and installed, whatever stands in the editor by now. */
  readonly signed = this.forThisManifest<SignedConnectorPackage>();
  /**
   * Also true while nothing is signed, because undefined equals no text.
   */
  readonly isSignedOld = computed(
    () => this.signed()?.manifestText !== this.manifest.manifestText(),
  );
  /** A connector was installed from here. */
  hasInstalled = false;

  setKeyId(keyId: string): void {
    this.keyId.set(keyId);
    // Begun without a request of its own, just to make a lookup still under way outdated. Its
    // answer about the former key would otherwise be shown for the new one.
    this.keyRequest.begin();
    this.keyStatus.set(undefined);
  }

  async testConnection(): Promise<void> {
    // One test at a time. The old result is cleared next, so it is not taken for the outcome of
    // this run.
    if (this.testingConnection()) return;
    this.testingConnection.set(true);
    this.probe.set(undefined);
    // Read once before the wait, so the text that was sent is also the text the result is filed
    // under.
    const of = this.manifest.manifestText();
    const result = await this.ipc
      .invoke(IPC.integrations.testConnectorConnection, { manifestText: of })
      .catch((error: unknown): ConnectionProbeResult => {
        // A failed call becomes an ordinary result that says so. The lines after the wait
        // therefore still run, and testingConnection is set back to false.
        const message = failureText(error, 'The connection test could not be run.');
        const nothing = { status: null, testedPath: null, durationMs: 0 };
        return { reachable: false, authorized: false, ...nothing, message };
      });
    this.probe.set({ of, result });
    this.testingConnection.set(false);
  }

  certify(): Promise<void> {
    // A report from an earlier run is removed on failure, so it cannot stand beside the error, nor
    // let sign go ahead on its strength.
    const tell = (error: unknown) => {
      const reason = failureText(error, 'The compatibility harness could not complete.');
      this.report.set(undefined);
      this.certificationError.set(reason);
      this.toasts.error('Certification Failed', reason);
    };
    return this.toasts.once([this.busy, 'certify'], tell, async () => {
      this.certificationError.set(undefined);
      // Kept for take, which records it as the certified text. If the user types during the
      // request, isReportOld turns true as soon as the report arrives.
      const manifestText = this.manifest.manifestText();
      const report = await this.ipc.invoke(IPC.integrations.certifyConnector, {
        manifestText,
        baselineText: this.baseline(),
      });
      this.take(report, manifestText);
      const { passed, warnings, failed } = report.summary;
      // Only failed checks are named as blocking. Warnings are counted in the success message and
      // do not stop it.
      if (report.certifiable) {
        this.toasts.success(
          'Certification Complete',
          `${passed} checks passed; ${warnings} warning(s).`,
        );
      } else {
        this.toasts.error('Certification Failed', `${failed} blocking check(s) must be resolved.`);
      }
    });
  }

  async sign(): Promise<void> {
    // Does nothing without a certifiable report. The text may have changed since that report, so
    // the current text and baseline are sent, and the answer brings a report of its own.
    if (!this.report()?.certifiable) return;
    await this.toasts.once([this.busy, 'sign'], 'Signing Failed', async () => {
      const manifestText = this.manifest.manifestText();
      const signed = await this.ipc.invoke(IPC.integrations.signConnector, {
        manifestText,
        baselineText: this.baseline(),
        keyId: this.keyId().trim(),
      });
      // What was typed meanwhile stays.
      if (this.manifest.manifestText() === manifestText) this.manifest.type(signed.manifestText);
      // Kept even if the editor has moved on, in which case isSignedOld is true. The report is
      // filed under the signed text, so it counts as current when that text was put into the
      // editor.
      this.signed.set(signed);
      this.take(signed.report, signed.manifestText);
      this.toasts.success(
        'Connector Signed',
        `Publisher key ${shortHash(signed.publisherKeyFingerprint)} was used.`,
      );
    });
  }

  async exportPackage(): Promise<void> {
    const signed = this.signed();
    if (!signed) return;
    // The digest goes along with the text it belongs to, both from the same signed package.
    const { manifestText, digest: expectedDigest } = signed;
    await this.toasts.once([this.busy, 'export'], 'Export Failed', async () => {
      const file = await this.ipc.invoke(IPC.integrations.exportConnector, {
        manifestText,
        expectedDigest,
      });
      // No file came back, so nothing is noted as kept and no success is reported.
      if (!file) return;
      this.manifest.noteKept(manifestText);
      this.toasts.success('Connector Exported', file.path);
    });
  }

  async install(): Promise<void> {
    const signed = this.signed();
    if (!signed) return;
    const { manifestText } = signed;
    await this.toasts.once([this.busy, 'install'], 'Installation Failed', async () => {
      // The review comes first, because its digest and key fingerprint are what the user confirms
      // and what the installation is then told to expect. Declining ends here with nothing
      // installed.
      const review = await this.ipc.invoke(IPC.integrations.reviewConnector, { manifestText });
      if (!(await this.mayInstall(review))) return;
      const { endpoints } = await this.ipc.invoke(IPC.integrations.installConnector, {
        manifestText,
        expectedDigest: review.digest,
        expectedPublisherFingerprint: review.publisherKeyFingerprint,
        trustPublisher: true,
      });
      // Set only after the installation request has succeeded, and never set back here.
      this.hasInstalled = true;
      this.manifest.noteKept(manifestText);
      this.toasts.success(
        'Connector Installed',
        `${endpoints.length} certified operation(s) are ready.`,
      );
    });
  }

  /** Gone as soon as another manifest takes the place of the one that it is about. */
  private forThisManifest<Value>() {
    // A linked signal can be written like any other but falls back to undefined when visit
    // changes. The source is visit and not the text, since the text changes with typing.
    return linkedSignal<number, Value | undefined>({
      source: this.manifest.visit,
      computation: () => undefined,
    });
  }

  private baseline(): string | null {
    // Blank means that there is no release to compare with, which is sent as null and not as an
    // empty text.
    return this.baselineText().trim() || null;
  }

  /**
   * Certifying and signing both end here, so the report, the text it is about and the key status
   * are renewed together.
   */
  private take(report: ConnectorCertificationReport, certifiedText: string): void {
    this.report.set(report);
    this.certifiedText.set(certifiedText);
    void this.refreshKey(report.manifest.publisher);
  }

  /** Without an answer, nothing is said about the key. */
  private async refreshKey(publisher: string): Promise<void> {
    // Taken before the wait: if another lookup or setKeyId begins meanwhile, isLatest is false and
    // this answer is dropped. With a blank key ID no request is made and the status becomes
    // undefined.
    const isLatest = this.keyRequest.begin();
    const keyId = this.keyId().trim();
    const status =
      keyId &&
      (await this.ipc
        .invoke(IPC.integrations.connectorKeyStatus, { publisher, keyId })
        .catch(() => undefined));
    if (isLatest()) this.keyStatus.set(status || undefined);
  }

  private mayInstall(review: ConnectorReview): Promise<boolean> {
    const { name, publisher, version, operationCount, networkHosts } = review;
    // The empty strings become blank lines when joined. The warning about remote data brings its
    // own blank line, so nothing is left over without it.
    const lines = [
      `${publisher} · v${version}`,
      '',
      `${operationCount} operation(s) · ${networkHosts.join(', ')}`,
      `Publisher key: ${shortHash(review.publisherKeyFingerprint ?? '')}`,
      ...(review.writesRemoteData ? ['', 'This connector can modify remote data.'] : []),
    ];
    return this.confirmations.confirm({
      title: `Install ${name}?`,
      message: lines.join('\n'),
      confirmText: 'Trust & install',
      icon: 'download',
    });
  }
}
