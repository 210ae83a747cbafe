import type { ProjectQualityProfile, QualityGate } from '#shared/projects/quality-gates';

import { resolveInWorkspace } from '../../security/path-guard';
import { normalizeRelativePath } from '../texts/expected-paths';
import { profileFingerprint } from './detect-quality-profile';

const MAX_COMMAND = 500;
/** With these a command line can do more than its first words say. */
const SHELL_SIGNS = /[;&|`$(){}<>\r\n]/;

export type QualityProfilePatch = Partial<Pick<ProjectQualityProfile, 'gates' | 'specOverrides'>>;

/** The profile as the user confirms it. One gate that cannot be trusted refuses all of it. */
export function reviewedProfile(
  profile: ProjectQualityProfile,
  workspaceRoot: string,
  patch: QualityProfilePatch = {},
): ProjectQualityProfile {
  // What Orvane itself has found is known to be harmless, whatever signs it has.
  const known = new Set(profile.gates.map(({ command }) => command));
  const review = (gate: QualityGate, source: QualityGate['source']): QualityGate => {
    const moduleRoot = normalizeRelativePath(gate.moduleRoot) || '.';
    resolveInWorkspace(workspaceRoot, moduleRoot);
    const command = gate.command.trim();
    if (!known.has(gate.command) && (!command || SHELL_SIGNS.test(command))) {
      throw new Error(`Unsafe quality gate command: ${gate.command}`);
    }
    return { ...gate, command: command.slice(0, MAX_COMMAND), moduleRoot, source };
  };
  const { gates, specOverrides } = { ...profile, ...patch };
  const reviewed = {
    ...profile,
    gates: gates.map((gate) =>
      review(gate, gate.source === 'spec_override' ? gate.source : 'configured'),
    ),
    specOverrides: Object.fromEntries(
      Object.entries(specOverrides).map(([specId, own]) => [
        specId,
        own.map((gate) => review(gate, 'spec_override')),
      ]),
    ),
    reviewedAt: new Date().toISOString(),
  };
  return { ...reviewed, fingerprint: profileFingerprint(reviewed) };
}
