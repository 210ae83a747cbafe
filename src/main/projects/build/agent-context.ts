/*
 * Prepares what a coding agent is given for one spec of a project build: a step context made from
 * the project, the spec and its stream, and a permission policy made from the options of the
 * build. Both are put together once, when an attempt is opened, and then serve all of its rounds.
 * The context stays tied to the build through its controller and its pause check, so it must not
 * outlive that build.
 */
import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import type { Project, ProjectSpec } from '#shared/records/project';
import type { StepContext } from '#shared/workflow/step-context';

import { requestContext } from '../../agents/chat/request';
import { agentPermissionPolicy } from '../../agents/guard/run-policy';
import { getSettings } from '../../settings/settings';
import { SPECS_DIR, specFolder } from '../texts/spec-files';
import { type Build, isPausing, traceBuild } from './build';
import type { SpecStream } from './spec-stream';

const WORKFLOW = {
  id: 'project-spec-build',
  name: 'Project Spec Build',
  description: 'Agentic implementation of a single project markdown spec.',
};

/** What the agent follows, and never writes. */
const REQUIREMENTS = [`${SPECS_DIR}/**`, `${specFolder('skill')}/**`];

/** What the coding agent sees of the build of one spec. */
export function agentContext(
  build: Build,
  project: Project,
  { id, title }: ProjectSpec,
  stream: SpecStream,
): StepContext {
  const { maxRepairAttempts, maxContextTokens } = getSettings();
  // The title stands in for message and prompt here. The real goal goes to the agent separately,
  // with each round.
  const context = requestContext('project', WORKFLOW, build.controller, {
    task: {
      id,
      name: title,
      description: null,
      prompt: null,
      status: 'EXECUTING',
      workflowId: 'project-spec',
      repositoryUrl: null,
      projectId: project.id,
      input: null,
    },
    workspaceDir: project.workspaceRoot,
    providers: build.agents.providers,
    settings: { maxRepairAttempts, maxContextTokens },
    log: stream.logger,
    bag: {
      input: {
        message: title,
        files: [],
        image: null,
        attachments: [],
        attachmentSummary: '',
        params: {},
      },
      prompt: title,
      attachments: [],
      attachmentSummary: '',
      results: {},
      agentApprovedKinds: build.approvedKinds,
      scriptsBeforeAgent: build.scriptsBefore,
    },
  });
  return {
    ...context,
    // Pausing the build ends the wait.
    agentRequests: {
      surface: 'project',
      scopeId: id,
      context: `${project.name} · ${title}`,
      approvalTimeoutMs: 0,
    },
    // Asks the build at each call, so a pause that comes after the context was made still counts.
    isCancelled: () => isPausing(build),
    observeAgent: (note) =>
      void traceBuild(build, { ...note, parentId: stream.traceId, specId: id }),
  };
}

/** What the agent of a build may do. */
export function buildPolicy({ agents, options }: Build): AgentPermissionPolicy {
  // The first provider in the list decides, as it does for the checkpoint and the messages to the
  // user.
  const policy = agentPermissionPolicy({
    providerId: agents.providers[0].id,
    approvalMode: options.approvalMode,
  });
  // Adds to a new object and leaves the policy that was handed back unchanged.
  return { ...policy, immutablePaths: [...policy.immutablePaths, ...REQUIREMENTS] };
}
