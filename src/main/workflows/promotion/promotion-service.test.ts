/*
 * Exercises promotion from the stored workflow to the stored release, with real repositories on a
 * temporary database instead of mocks. Most tests save a workflow, promote it, and then compare
 * what the service returns with the raw list in the settings. Some write a damaged or altered list
 * straight into that setting, past the service, to see how the next read reacts. The last test
 * checks the stable JSON on which the fingerprints and seals rest.
 */
import { expect, it } from 'vitest';

import { normalizeGovernancePolicy } from '#shared/governance/governance-policy';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import { stableJson } from '#shared/workflow/stable-json';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { appRepo } from '../../database/repos/app-repo';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { auditRepo } from '../../database/repos/audit-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { updateSettings } from '../../settings/settings';
import { workflowService } from '../workflow-service';
import { workflowPromotionService } from './promotion-service';

// The tests reuse ids such as WF1 and expect an empty history at the start, so they must not see
// each other's data.
useTemporaryDatabase();

/**
 * Has to equal the key in the release store, or the tests would read and damage a setting that
 * nobody else looks at.
 */
const SETTING = 'workflow.promotion.releases.v1';
const { preview, history, promote } = workflowPromotionService;
const stored = () => JSON.parse(settingsRepo.get(SETTING) ?? '[]');
const store = (releases: unknown) => settingsRepo.set(SETTING, JSON.stringify(releases));

const setPolicy = (productionPromotion: 'allow' | 'deny') =>
  updateSettings({
    governancePolicy: normalizeGovernancePolicy({ mode: 'enforce', productionPromotion }),
  });

const save = (inputs = {}, id = 'WF1') =>
  workflowService.create(
    sampleWorkflow(
      [sampleStep('call', 'HTTP_REQUEST', { url: 'https://example.org', ...inputs })],
      {
        id,
        name: id,
      },
    ),
  );

/**
 * The order matters, since each stage demands the same fingerprint in the one before. The result
 * holds the releases in that order, with production third.
 */
const toProduction = (workflowId = 'WF1') =>
  (['development', 'test', 'production'] as const).map((target) =>
    promote({ workflowId, target, approved: true }),
  );

it('takes a workflow through the stages, one after the other', () => {
  save();
  const to = (target: 'development' | 'test' | 'production', approved?: boolean) =>
    promote({ workflowId: 'WF1', target, approved, note: ' first ' });
  // Approval is missing here too, but the missing stage is reported first.
  expect(() => to('test')).toThrow('Promote this exact release to development before test.');
  // Nobody passed an approval, yet development counts as approved. The note has lost its outer
  // spaces.
  expect(to('development')).toMatchObject({ approved: true, immutable: false, note: 'first' });
  expect(() => to('development')).toThrow('Development already has this exact release.');
  expect(() => to('test')).toThrow(
    'Test promotion requires explicit approval after reviewing the diff.',
  );
  to('test', true);
  expect(() => to('production')).toThrow(
    'Production promotion requires explicit approval after reviewing the diff.',
  );
  setPolicy('deny');
  expect(() => to('production', true)).toThrow(
    'Policy denied promotion.production: Production promotion is denied by policy.',
  );
  // Development and test only: the attempt that the policy denied left no release behind.
  expect(history('WF1')).toHaveLength(2);
  setPolicy('allow');
  const release = to('production', true);
  expect(release).toMatchObject({ id: expect.stringMatching(/^PR\d{12}$/), immutable: true });
  expect(release).not.toHaveProperty('package');
  expect(history('WF1')[0]).toEqual(release);
  expect(auditRepo.list(1)[0]).toMatchObject({
    action: 'Workflow Promoted',
    source: 'workflow-promotion',
  });

  // The edit gives the workflow a new fingerprint. The test stage still holds the old one, so it
  // no longer opens the way to production.
  workflowService.update('WF1', { ...workflowService.get('WF1'), description: 'Changed' });
  expect(preview('WF1', 'production')).toMatchObject({
    prerequisite: 'test',
    prerequisiteSatisfied: false,
    alreadyCurrent: false,
    artifacts: [{ kind: 'workflow', id: 'WF1', version: '1.0.1', change: 'changed' }],
  });
});

it('promotes nothing but what the user saw', () => {
  save();
  const { fingerprint: expectedFingerprint } = preview('WF1', 'development');
  const request = { workflowId: 'WF1', target: 'development', expectedFingerprint } as const;
  // The saved fingerprint now belongs to a state that no longer exists, as when somebody edits the
  // workflow while the preview is open.
  workflowService.update('WF1', { ...workflowService.get('WF1'), description: 'Unseen' });
  expect(() => promote(request)).toThrow('was changed meanwhile. Nothing was promoted');
  expect(history('WF1')).toEqual([]);
});

it('packs what belongs to the workflow, and says what changed since the last release', () => {
  const letter = (content: string) =>
    appTemplateRepo.upsert({
      id: 'AT1',
      name: 'Letter',
      template: { format: 'text', content },
    });
  letter('Dear');
  save({}, 'child');
  // The root refers to the child and to the template, but not to the app. The app comes in because
  // it runs the child, and the form because the app uses it.
  workflowService.create(
    sampleWorkflow(
      [
        sampleStep('sub', 'SUB_WORKFLOW', { workflowId: 'child', workflowVersion: '1.0.0' }),
        sampleStep('wait', 'DELAY', { seconds: 1, templateId: 'AT1' }),
      ],
      { id: 'WF1', name: 'Root' },
    ),
  );
  appFormRepo.upsert({ id: 'AF1', name: 'Form' });
  appRepo.upsert({ id: 'AP1', name: 'App', workflowId: 'child', formId: 'AF1' });
  const changes = () =>
    preview('WF1', 'development').artifacts.map(({ kind, id, change }) => [kind, id, change]);
  expect(changes()).toEqual([
    ['workflow', 'WF1', 'added'],
    ['workflow', 'child', 'added'],
    ['template', 'AT1', 'added'],
    ['app', 'AP1', 'added'],
    ['form', 'AF1', 'added'],
  ]);
  promote({ workflowId: 'WF1', target: 'development' });
  letter('Hello');
  // Only the app is removed. Its form is still stored, but no packed app leads to it any more, so
  // both show up as removed.
  appRepo.remove('AP1');
  expect(changes()).toEqual([
    ['workflow', 'WF1', 'unchanged'],
    ['workflow', 'child', 'unchanged'],
    ['template', 'AT1', 'changed'],
    ['app', 'AP1', 'removed'],
    ['form', 'AF1', 'removed'],
  ]);
  // A missing template makes the packing itself fail, whereas a missing API is only listed as a
  // blocker.
  appTemplateRepo.remove('AT1');
  expect(changes).toThrow('Workflow references missing template: AT1.');
});

it('takes no credential along, and stops at APIs that are missing or disabled', () => {
  const pair = (key: string, value: string) => ({ key, value });
  const api = apiIntegrationRepo.upsert({
    name: 'Weather',
    baseUrl: 'https://example.org',
    headers: [pair('X-Api-Key', 'hunter2'), pair('Accept', 'text/plain')],
    endpoints: [
      {
        id: 'E1',
        name: 'Today',
        method: 'GET',
        path: '/',
        params: [pair('token', '{{ secrets.WEATHER }}')],
        cookies: [pair('sid', 'hunter2')],
      },
    ],
  });
  // Secret A occurs twice but is listed once. With B, api-key and the credential of the API that
  // makes 4 references. WEATHER is not among them, because names are collected from the workflows
  // and not from the API.
  save({
    integrationId: api.id,
    body: '{{secrets.B}} {{ secrets.A }} {{ secrets.A }} {{ secrets.api-key }}',
  });
  expect(preview('WF1', 'test')).toMatchObject({
    blockers: [],
    secretReferences: ['A', 'B', 'api-key', `integration:${api.id}:credential`],
    warnings: [expect.stringMatching(/^4 credential reference\(s\) must be configured/)],
  });
  promote({ workflowId: 'WF1', target: 'development' });
  // Searches the raw text, so a value left in any field would be found, the cookie included.
  expect(settingsRepo.get(SETTING)).not.toContain('hunter2');
  expect(stored()[0].package.integrations[0]).toMatchObject({
    authValue: null,
    credentialRequired: true,
    headers: [pair('X-Api-Key', '[configure in target environment]'), pair('Accept', 'text/plain')],
    endpoints: [{ params: [pair('token', '{{ secrets.WEATHER }}')] }],
  });

  apiIntegrationRepo.upsert({ ...api, enabled: false });
  // The second id sits inside an array of objects, which shows that references are found at depth.
  // Both faults must appear in one message.
  save({ integrationId: 'AI9', nested: [{ integrationId: api.id }] }, 'WF2');
  expect(() => promote({ workflowId: 'WF2', target: 'development' })).toThrow(
    'Promotion blocked: Missing integration dependencies: AI9. Disabled integration dependencies: Weather.',
  );
});

// Two of these are valid JSON but no list, and the empty text differs from a setting that does not
// exist, which would count as an empty history.
it.each(['{', '{}', 'null', ''])('never replaces releases that it cannot read: %s', (text) => {
  save();
  settingsRepo.set(SETTING, text);
  expect(() => promote({ workflowId: 'WF1', target: 'development' })).toThrow(
    'Workflow release history is unreadable.',
  );
  expect(settingsRepo.get(SETTING)).toBe(text);
});

it('notices any change to a production release, and seals one that has no seal', () => {
  save();
  const [, , production] = toProduction();
  const [release, ...others] = stored();
  // Without a seal there is nothing to compare, so reading seals the entry and writes it back. The
  // same content gives the same seal, hence the equal results below.
  store([{ ...release, integritySeal: null, immutable: false }, ...others]);
  expect(history('WF1')[0]).toEqual(production);
  expect(stored()[0]).toEqual(release);

  // An empty package still passes the check of the structure, so only the seal can reveal that
  // change.
  for (const change of [{ note: 'x' }, { immutable: false }, { package: {} }]) {
    store([{ ...release, ...change }, ...others]);
    expect(() => preview('WF1', 'test')).toThrow(
      `Production release integrity check failed: ${release.id}.`,
    );
  }
  // The whole list is checked before it is filtered, so even the history of an unrelated workflow
  // fails.
  store([{ ...release, artifacts: 1 }]);
  expect(() => history('WF9')).toThrow(
    'A stored production release failed structural integrity validation.',
  );
});

it('keeps 50 releases of the early stages, and all of production', () => {
  save();
  toProduction();
  // The list is newest first, so the third entry is the development release, which serves as the
  // pattern for the copies.
  const [production, , first] = stored();
  const early = Array.from({ length: 60 }, (_, index) => ({
    ...first,
    id: `PR${index}`,
    createdAt: new Date(index).toISOString(),
  }));
  // Production gets a date before all the others, so a limit by age alone would drop it first. Its
  // seal is cleared because the new date would no longer match it.
  store([...early, { ...production, integritySeal: null, createdAt: '1969-01-01T00:00:00.000Z' }]);
  const kept = history('WF1').map(({ id }) => id);
  // Of PR0 to PR59 the newest 50 remain, PR59 down to PR10, followed by the older production
  // release.
  expect(kept).toEqual([
    ...early
      .map(({ id }) => id)
      .toReversed()
      .slice(0, 50),
    production.id,
  ]);
  // 50 early ones and one of production: reading has also written the shortened list back.
  expect(stored()).toHaveLength(51);
});

it('hashes the same text whatever language the computer speaks', () => {
  // Keys follow their character codes: B is 66, _ is 95, b is 98 and ä is 228. A sort by locale
  // could order them differently and so change each hash. The undefined C is left out, and the
  // array keeps its order.
  expect(stableJson({ ä: 1, b: { d: [2, { f: 1, E: 2 }], C: undefined }, B: 3, _: 4 })).toBe(
    '{"B":3,"_":4,"b":{"d":[2,{"E":2,"f":1}]},"ä":1}',
  );
});
