/*
 * Checks connector manifests, signs them and saves the signed text to a file. `certify` is the
 * gate for all of it: signing runs it before and after the signature is made, and export runs it
 * once more on the text to be written. A failed check blocks certification and a warning does not,
 * so an unsigned manifest can be certified first and signed next. Export also compares a digest,
 * which ties the file to the text that the caller expects.
 */
import { sign } from 'node:crypto';

import { replaceFile } from '#node/files/replace-file';
import {
  type CompatibilityCheck,
  connectorCompatibilityChecks,
} from '#shared/connectors/manifest/compatibility-checks';
import { connectorManifestSchema } from '#shared/connectors/manifest/connector-manifest';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import { connectorPermissionDiff } from '#shared/connectors/manifest/permission-diff';
import { messageOf } from '#shared/errors';
import type {
  ConnectorCertificationReport,
  PublisherKeyStatus,
  SignedConnectorPackage,
} from '#shared/records/connector-package';

import { desktop } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { sha256 } from '../../core/crypto';
import { dialogParent } from '../../core/dialog-parent';
import { now } from '../../database/client';
import { publisherKeyFor, readPublisherKey } from './publisher-keys';
import { parseManifestText, readManifestText } from './read-manifest-text';
import { signingPayload, verifyConnectorSignature } from './signatures';

/** For those who build connectors: says what is wrong with one, signs it, and hands it on. */
export const connectorCertificationService = {
  /** Compares it with an earlier version too, when there is one. */
  certify(manifestText: string, baselineText?: string | null): ConnectorCertificationReport {
    const { manifest, digest } = readManifestText(manifestText, { saysWhy: true });
    // A baseline of blanks counts as none. One that cannot be read throws, like the candidate
    // itself.
    const baseline = baselineText?.trim()
      ? readManifestText(baselineText, { saysWhy: true }).manifest
      : undefined;
    const signature = checkSignature(manifest);
    // The version check appears just when there is a baseline, so the number of checks varies.
    const checks = [
      ...connectorCompatibilityChecks(manifest),
      ...(baseline ? [compareVersions(manifest, baseline)] : []),
      signature.check,
    ];
    const count = (status: CompatibilityCheck['status']) =>
      checks.filter((check) => check.status === status).length;
    // Warnings do not count here. An unsigned manifest with the same version as its baseline has
    // two warnings from these checks, and is still certifiable if nothing else fails.
    const failed = count('fail');
    const { id, version, name, publisher } = manifest;
    // Permissions are compared between versions of one connector. With another id the difference
    // is null, and compareVersions has already added a failure.
    return {
      digest,
      certifiedAt: now(),
      manifest: { id, version, name, publisher: publisher.name },
      certifiable: failed === 0,
      summary: { passed: count('pass'), warnings: count('warning'), failed },
      checks,
      permissionDiff: baseline?.id === id ? connectorPermissionDiff(manifest, baseline) : null,
      publisherKeyFingerprint: signature.fingerprint,
    };
  },

  keyStatus(publisher: string, keyId: string): PublisherKeyStatus {
    // Looks the key up without making one, so a missing key is reported as `exists: false`.
    const key = readPublisherKey({ publisher, keyId });
    return { publisher, keyId, exists: key !== null, fingerprint: key?.fingerprint ?? null };
  },

  /** Signs with the publisher's key of that name, and makes it when there is none. */
  sign(
    manifestText: string,
    baselineText: string | null | undefined,
    writtenKeyId: string,
  ): SignedConnectorPackage {
    // An earlier signature is taken off first. Otherwise one that no longer fits an edited
    // manifest would fail its check and prevent a new signature.
    const { signature: _, ...unsigned } = parseManifestText(manifestText, { saysWhy: true });
    const manifest = connectorManifestSchema.parse(unsigned);
    const { certify } = connectorCertificationService;
    // Comes before the key is fetched, so a refused manifest does not cause a new key to be made.
    if (!certify(toText(manifest), baselineText).certifiable) {
      throw new Error('Connector has failing certification checks and cannot be signed.');
    }
    const keyId = writtenKeyId.trim();
    // Tested after trimming: ` release-1 ` passes as `release-1`, while `a/b`, an empty id and
    // anything over 120 characters are refused.
    if (!/^[\w.-]{1,120}$/.test(keyId)) {
      throw new Error('Key id may contain only letters, numbers, dots, underscores, and hyphens.');
    }
    const { id, version, publisher } = manifest;
    // The publisher's name and the key id together select the key, so two publishers can use the
    // same id.
    const key = publisherKeyFor({ publisher: publisher.name, keyId });
    // The payload is built from the manifest without a signature. `sign` gets null for the digest
    // because Ed25519 does its own hashing.
    const signed = connectorManifestSchema.parse({
      ...manifest,
      signature: {
        algorithm: 'ed25519',
        keyId,
        publicKey: key.publicKeyPem,
        value: sign(null, signingPayload(manifest), key.privateKey).toString('base64'),
      },
    });
    // The line break at the end belongs to the signed text. A caller has to pass the text on
    // exactly as it is, or the digest at export differs.
    const signedText = `${toText(signed)}\n`;
    // Reads the finished text back and verifies it, so a signature that got lost or broken on the
    // way into the text is noticed before anything is returned.
    const report = certify(signedText, baselineText);
    const { digest, publisherKeyFingerprint } = report;
    // The fingerprint is null both when no signature was found and when verification failed.
    if (!publisherKeyFingerprint)
      throw new Error('The new signature does not hold. Sign it again.');
    recordAudit({
      action: 'Connector Package Signed',
      newValue: { id, version, fingerprint: publisherKeyFingerprint, digest },
    });
    return { manifestText: signedText, digest, publisherKeyFingerprint, report };
  },

  /** Writes a signed connector where the user says. Null when they name no file. */
  async exportPackage(
    manifestText: string,
    expectedDigest: string,
  ): Promise<{ readonly path: string } | null> {
    // The digest covers the exact text, so even one added space is refused. Upper-case digits in
    // the expected digest are accepted.
    if (expectedDigest.toLowerCase() !== sha256(manifestText)) {
      throw new Error('Signed connector changed before export. Certify and sign it again.');
    }
    const report = connectorCertificationService.certify(manifestText);
    // Being certifiable is not enough, as an unsigned manifest gets just a warning. The
    // fingerprint shows that a signature was verified.
    if (!report.certifiable || !report.publisherKeyFingerprint) {
      throw new Error('Only a certified, publisher-signed connector can be exported.');
    }
    const { id, version } = report.manifest;
    // The id is cut to 100 characters to keep the proposed file name within bounds; the manifest
    // keeps it whole.
    const path = await desktop().dialogs.save(
      {
        title: 'Export certified connector',
        proposedPath: `${id.slice(0, 100)}-${version}.orvane-connector.json`,
        filters: [{ name: 'Orvane Connector', extensions: ['json'] }],
      },
      dialogParent(),
    );
    // Leaves before the audit entry, so a cancelled dialog is not recorded as an export.
    if (!path) return null;
    // Mode 0o600 lets the file's owner read and write it and gives others no access.
    await replaceFile(path, manifestText, { mode: 0o600 });
    recordAudit({ action: 'Connector Package Exported', newValue: { id, version } });
    return { path };
  },
};

const toText = (manifest: ConnectorManifest) => JSON.stringify(manifest, null, 2);

function compareVersions(
  { id, version }: ConnectorManifest,
  baseline: ConnectorManifest,
): CompatibilityCheck {
  // Versions of two different connectors cannot be ordered, so this returns before they are
  // compared.
  if (id !== baseline.id) {
    return {
      id: 'baseline-id',
      category: 'manifest',
      status: 'fail',
      title: 'Baseline identity',
      message: `Baseline ${baseline.id} does not match candidate ${id}.`,
    };
  }
  const check = {
    id: 'version-progression',
    category: 'manifest',
    title: 'Version progression',
  } as const;
  const raise = `Raise the version above ${baseline.version}`;
  // `numeric` compares runs of digits as numbers: 1.10.0 comes after 1.9.0, where a plain text
  // comparison would put it before.
  const step = version.localeCompare(baseline.version, 'en', { numeric: true });
  if (step > 0) return { ...check, status: 'pass', message: `${baseline.version} → ${version}` };
  // What remains is older or equal. An older version fails, and an equal one is a warning, so
  // building the same version again does not block signing.
  return step < 0
    ? {
        ...check,
        status: 'fail',
        message: `Candidate ${version} is older than baseline ${baseline.version}.`,
        remediation: `${raise}, or uninstall the newer build first if this downgrade is intended.`,
      }
    : {
        ...check,
        status: 'warning',
        message: 'Candidate and baseline use the same version.',
        remediation: `${raise} — installs cannot tell two builds apart when they share a version.`,
      };
}

function checkSignature(manifest: ConnectorManifest): {
  readonly check: CompatibilityCheck;
  readonly fingerprint: string | null;
} {
  const found = (
    status: CompatibilityCheck['status'],
    message: string,
    fingerprint: string | null = null,
  ) => {
    const title = 'Publisher signature';
    const check = { id: 'publisher-signature', category: 'security', title } as const;
    return { check: { ...check, status, message }, fingerprint };
  };
  // There are three outcomes: a fingerprint passes, no signature is a warning, and a signature
  // that makes verification throw fails with that error's message. A broken signature thus blocks
  // certification where a missing one does not.
  try {
    const fingerprint = verifyConnectorSignature(manifest);
    return fingerprint
      ? found('pass', `Valid Ed25519 signature · ${fingerprint}.`, fingerprint)
      : found('warning', 'Manifest is valid but unsigned. Sign it before distribution.');
  } catch (error) {
    return found('fail', messageOf(error));
  }
}
