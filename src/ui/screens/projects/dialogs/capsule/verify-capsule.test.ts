/*
 * Sends capsules through verifyCapsuleText as JSON text, the way a pasted one arrives. They are
 * sealed with the same capsuleChecksum that the check uses, so the tests hold sealing and checking
 * together and fix no checksum value.
 */
import { capsuleChecksum } from '#shared/projects/capsule-checksum';

import { verifyCapsuleText } from './verify-capsule';

const content = {
  schemaVersion: '1.0.0',
  projectName: 'Läden — 書店',
  specManifest: [{ hash: 'a' }, { hash: 'b' }],
  fileChangeLedger: [{ path: 'x' }],
  verificationEvidence: [{ passed: true }],
};
/**
 * Seals the capsule before it has the field, while the check reads it with the field, so
 * capsuleChecksum has to leave integrityChecksum out.
 */
const sealed = (capsule: object) => ({ ...capsule, integrityChecksum: capsuleChecksum(capsule) });
const verify = (capsule: unknown) => verifyCapsuleText(JSON.stringify(capsule, null, 2));

it('accepts a capsule as it was exported, and tells whether all was proved', () => {
  const summary = { projectName: 'Läden — 書店', specsCount: 2, filesCount: 1 };
  expect(verify(sealed(content))).toMatchObject({
    valid: true,
    manifestSummary: { ...summary, allVerified: true },
  });
  // Sealed anew after the change, so the capsule stays valid and only allVerified falls.
  const failed = { ...content, verificationEvidence: [{ passed: true }, { passed: false }] };
  expect(verify(sealed(failed)).manifestSummary?.allVerified).toBe(false);
});

it.each([
  ['a changed value', { ...sealed(content), projectName: 'Other' }, true, /Checksum mismatch/],
  ['no checksum', content, true, /Checksum mismatch/],
  ['another version', sealed({ ...content, schemaVersion: '1.0.1' }), false, /schema version/],
  ['a list', [], false, /schema version/],
  ['nothing', null, false, /schema version/],
  ['no manifest', sealed({ schemaVersion: '1.0.0' }), false, /Invalid JSON format: "/],
])('refuses %s', (_, capsule, tampered, error) => {
  const result = verify(capsule);
  expect(result).toMatchObject({ valid: false, tampered });
  expect(result.errors[0]).toMatch(error);
});

it('refuses what is no JSON', () => {
  expect(verifyCapsuleText('{').errors[0]).toMatch(/^Invalid JSON format: ./);
});
