/*
 * Checks how the state shown for a project follows from its own record and its specs. Small
 * builders fill in neutral defaults, so that each case names only what matters to it. The table
 * pins status, label and action together; the second test pins the longer detail text.
 */
import { describe, expect, it } from 'vitest';

import type { Project, ProjectSpec, ProjectVerification } from '#shared/records/project';

import { deriveProjectState } from './project-state';

const project = (more: Partial<Project> = {}): Project => ({
  id: 'P',
  name: 'Shop',
  description: null,
  status: 'draft',
  statusReason: null,
  statusDetail: null,
  workspaceRoot: '/shop',
  parentProjectId: null,
  projectOrder: null,
  aiRules: [],
  defaultWorkflowId: null,
  agentProviderId: null,
  agentModel: null,
  memory: null,
  verification: null,
  createdAt: '',
  updatedAt: '',
  ...more,
});

/**
 * The title doubles as the id, so specs within one case need different titles. The cast hides
 * fields that are not set here: a case that depends on another field has to pass it in the last
 * argument.
 */
const spec = (title: string, status: ProjectSpec['status'], more: Partial<ProjectSpec> = {}) =>
  ({ id: title, title, status, errorMessage: null, staleReason: null, ...more }) as ProjectSpec;

const [done, running, failed] = [spec('A', 'done'), spec('B', 'running'), spec('C', 'failed')];
/**
 * Has the same status as the queued spec below, so only the stale reason can explain why the two
 * lead to different states.
 */
const stale = spec('D', 'queued', { staleReason: 'Edited' });
const queued = spec('E', 'queued');

const verified = (more: Partial<ProjectVerification>): ProjectVerification => ({
  status: 'passed',
  at: '',
  checks: [],
  changedAt: null,
  ...more,
});
/**
 * The exit code is 0 even for a failed check, so the status alone tells a failure.
 */
const check = (label: string, status: 'passed' | 'failed') => ({
  label,
  status,
  command: '',
  exitCode: 0,
  summary: '',
});

describe('deriveProjectState', () => {
  // Each row holds the changes to a draft project, its specs, and the expected status, label and
  // action, where null means that no action is offered. Several rows pin which fact wins: a paused
  // spec outweighs a failed one, and accepted known failures keep a project completed although its
  // files changed after the check. A project marked completed counts as built even without a
  // verification, while a draft with the same finished spec is unverified.
  it.each<[Partial<Project>, ProjectSpec[], string, string, string | null]>([
    [{}, [], 'no_specs', 'No specs yet', null],
    [{ status: 'running' }, [], 'building', 'Building', 'Pause'],
    [{ status: 'queued' }, [running], 'building', 'Starting…', 'Pause'],
    [{ status: 'running' }, [done, running], 'building', 'Building 2 of 2', 'Pause'],
    [{ status: 'running' }, [done], 'verifying', 'Running final checks', 'Pause'],
    [
      { status: 'paused', statusReason: 'failed' },
      [done, queued],
      'paused',
      'Paused · 1 / 2 built',
      'Resume',
    ],
    [
      { status: 'failed' },
      [spec('P', 'paused'), failed],
      'paused',
      'Paused · 0 / 2 built · 1 failed',
      'Resume',
    ],
    [
      { status: 'failed' },
      [done, failed],
      'needs_attention',
      '1 failed · 1 / 2 built',
      'Retry failed spec',
    ],
    [
      { status: 'failed', verification: verified({ status: 'failed' }) },
      [done],
      'needs_attention',
      'Final checks failed',
      'Repair failing checks',
    ],
    [
      {
        status: 'completed',
        statusReason: 'known_failures',
        verification: verified({ changedAt: 'now' }),
      },
      [done],
      'completed',
      'Built · known failures',
      'Run final checks again',
    ],
    [
      { status: 'completed', verification: verified({ changedAt: 'now' }) },
      [done],
      'unverified',
      'Changed since checked',
      'Run final checks',
    ],
    [{ status: 'completed' }, [done], 'completed', 'Built', null],
    [{}, [done], 'unverified', 'Final checks not run', 'Run final checks'],
    [{}, [done, stale], 'changed', '1 changed', 'Rebuild changed spec'],
    [{}, [stale, queued], 'in_progress', '0 / 2 built', 'Resume build (0/2)'],
    [{}, [queued], 'ready', '1 spec ready', 'Start build'],
  ])('%j: %#', (more, specs, status, label, actionLabel) => {
    expect(deriveProjectState(project(more), specs)).toMatchObject({ status, label, actionLabel });
  });

  it('names what is built, asked and broken', () => {
    // Takes its parameters from the function itself, so the optional third argument with pending
    // requests can be passed too.
    const detail = (...given: Parameters<typeof deriveProjectState>) =>
      deriveProjectState(...given).detail;
    const building = project({ status: 'running' });
    expect(detail(building, [running])).toBe('Building “B”.');
    expect(detail(building, [running], { pendingRequests: 2 })).toMatch('waiting on 2 answers');
    const four = ['A', 'B', 'C', 'D'].map((title) => spec(title, 'failed'));
    // Three titles are named and the rest counted: of four failed specs, one remains as "1 more".
    // The pattern leaves open what follows that sentence.
    expect(detail(project(), four)).toMatch(/^A, B, C and 1 more failed\./);
    const checks = [check('Build', 'passed'), check('Tests', 'failed')];
    const accepted = verified({ status: 'accepted', checks });
    const known = { status: 'completed', statusReason: 'known_failures' } as const;
    expect(detail(project({ ...known, verification: accepted }), [done])).toBe(
      'Accepted failing checks: Tests.',
    );
  });
});
