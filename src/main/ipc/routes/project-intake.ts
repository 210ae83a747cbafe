/*
 * Compiles a project's intake and settles its findings by fixing or waiving them. Fixes, waivers
 * and revoked waivers each yield a new contract, which is audited and returned. The audit entry
 * follows the awaited change, so a failed change leaves none.
 */
import * as channels from '#shared/channels/project-intake';

import { recordAudit } from '../../audit/audit';
import { projectIntakeCompilerService } from '../../projects/planning/project-intake-compiler-service';
import { projectService } from '../../projects/project-service';
import { projectSpecService } from '../../projects/project-spec-service';
import { routesFor } from '../handle';

export const projectIntakeRoutes = routesFor(channels, {
  intakeCompile: async ({ projectId }) => {
    // What was found before may have been settled in another editor.
    await projectSpecService.syncFromDisk(projectId);
    return projectIntakeCompilerService.compile(projectId);
  },
  // The fields beside projectId are passed on together as the agent to prepare with.
  intakePrepare: ({ projectId, ...agent }) => projectService.prepareForBuild(projectId, agent),
  intakeAutoFix: async ({ projectId, findingId, findingFingerprint }) => {
    // The fingerprint goes along with the id, so the service gets the finding as the window saw it
    // and not just its name.
    const contract = await projectSpecService.autoFixIntakeFinding(
      projectId,
      findingId,
      findingFingerprint,
    );
    // Logs the fingerprint of the contract that came out of the fix, which ties the entry to that
    // result.
    recordAudit({
      action: 'Project Intake Finding Auto-Fixed',
      newValue: { projectId, findingId, contractFingerprint: contract.fingerprint },
    });
    return contract;
  },
  intakeWaive: async ({ projectId, findingId, findingFingerprint, reason }) => {
    const contract = await projectIntakeCompilerService.waive(
      projectId,
      findingId,
      findingFingerprint,
      reason,
    );
    // The reason given for the waiver is kept in the entry, next to the finding it excuses.
    recordAudit({
      action: 'Project Intake Finding Waived',
      newValue: { projectId, findingId, reason, contractFingerprint: contract.fingerprint },
    });
    return contract;
  },
  intakeRevokeWaiver: async ({ projectId, findingId }) => {
    // Takes no finding fingerprint, unlike waiving: the project and finding ids are enough to name
    // the waiver.
    const contract = await projectIntakeCompilerService.revokeWaiver(projectId, findingId);
    recordAudit({
      action: 'Project Intake Waiver Revoked',
      newValue: { projectId, findingId, contractFingerprint: contract.fingerprint },
    });
    return contract;
  },
});
