/*
 * Runs the mention resolver against a temporary database and one made-up connector source. One
 * test stores an item of each kind, plus a workflow with a broken definition, then checks the
 * catalog and after it the resolved details. The later expectations rest on the records made at
 * the top, so changing one of those shifts counts and texts below.
 */
import { expect, test } from 'vitest';

import type { MentionKind } from '#shared/records/mention';

import { useTemporaryDatabase } from '../database/database.fixture';
import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { provideConnectorSources } from '../integrations/tools/connector-tool-service';
import { mentionResolverService } from './mention-resolver-service';

useTemporaryDatabase();

const ref = (kind: MentionKind, id: string, label = '') => ({ kind, id, label });

test('lists and describes what prompts can name', () => {
  // The second step has no name, so its description must fall back to `s2`.
  const steps = [
    { id: 's1', name: 'Fetch', type: 'http-request' },
    { id: 's2', type: 'delay' },
  ];
  const json = JSON.stringify({ id: 'w1', description: 'Daily', workflowVersion: '1.2.0', steps });
  workflowRepo.upsert('w1', 'Report', '1.2.0', true, json);
  workflowRepo.upsert('w2', 'Broken', '1.0.0', false, '{');
  appRepo.upsert({ id: 'a1', name: 'Orders', workflowId: 'w1', description: 'Takes orders' });
  // That makes 3500 characters of short lines and 3000 without a break. The limit of 4000 falls
  // among the x's, so the cut moves back to the last line end, which lies past 60% of the limit.
  const content = `${'line\n'.repeat(700)}${'x'.repeat(3000)}`;
  appTemplateRepo.upsert({ id: 't1', name: 'Letter', template: { format: 'markdown', content } });
  provideConnectorSources([
    {
      source: 'mcp',
      list: () => [
        {
          id: 'c1',
          name: 'Notes',
          enabled: true,
          status: { status: 'ready', statusLabel: '', statusDetail: '' },
          tools: [{ name: 'add', description: 'Adds one', inputSchema: null, permission: null }],
        },
      ],
      run: async () => {},
    },
  ]);

  const listed = mentionResolverService.catalog(['connector', 'workflow', 'app']);
  // Sorted, so that this check does not depend on the order of the catalog.
  expect(listed.map(({ kind, title, subtitle }) => `${kind} ${title}: ${subtitle}`).sort()).toEqual(
    [
      'app Orders: Takes orders',
      'connector Notes: 1 operation',
      'workflow Broken: 0 steps',
      'workflow Report: 2 steps',
    ],
  );
  // Kinds come in the resolver's own order, although `connector` was asked for first.
  expect(listed.map(({ kind }) => kind)).toEqual(['workflow', 'workflow', 'app', 'connector']);
  expect(mentionResolverService.catalog()).toHaveLength(5);

  // The last reference repeats `w1` without its label. It still counts as the same item, so
  // `others` stays empty.
  const [workflow, broken, template, connector, gone, ...others] = mentionResolverService.resolve([
    ref('workflow', 'w1', '@Old name'),
    ref('workflow', 'w2'),
    ref('template', 't1'),
    ref('connector', 'c1'),
    ref('app', 'a9', '@Gone'),
    ref('workflow', 'w1'),
  ]);
  expect(workflow).toMatchObject({
    title: 'Report',
    detail:
      'Daily\n- Id: `w1`\n- Version: 1.2.0\n- Execution: sequential\n- Steps (2):\n1. **Fetch** — `http-request`\n2. **s2** — `delay`',
  });
  expect(broken).toMatchObject({
    title: 'Broken',
    detail: expect.stringMatching(/could not be read/),
  });
  expect(template?.detail).toMatch(/\nline\n…\(truncated\)$/);
  expect(connector?.detail).toContain('- `add` (write) — Adds one');
  // No app `a9` was stored, so the label from the prompt serves as title.
  expect(gone).toMatchObject({ title: '@Gone', detail: '', missing: true });
  expect(others).toEqual([]);
});
