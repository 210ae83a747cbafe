/*
 * Checks the assembled goal as text: which sections appear and in what order, and how oversized
 * input is shortened. Both tests go through one helper that derives the completion contract from
 * the same spec and content that the goal receives, so the two agree.
 */
import { expect, test } from 'vitest';

import type { ProjectSpec } from '#shared/records/project';

import { deriveSpecCompletionContract } from '../../texts/completion-contract';
import { buildSkillsPrompt } from './skills-section';
import { buildSpecGoal } from './spec-goal';

/**
 * The cast lets the fixture leave out the other fields of a spec.
 */
const spec = (id: string, status: ProjectSpec['status']) =>
  ({
    id,
    status,
    kind: 'spec',
    title: id,
    fileName: `specs/${id}.md`,
    specOrder: 0,
  }) as ProjectSpec;

/**
 * The blank description and the memory with a spec's section before a general note are there to
 * exercise the fallback and the reordering.
 */
function goal(content: string, existingFiles: string[] = []) {
  const allSpecs = [spec('db', 'done'), spec('api', 'queued'), spec('ui', 'queued')];
  const own = { spec: spec('api', 'queued'), content, allSpecs, rules: ['Be kind'], skills: [] };
  return buildSpecGoal({
    ...own,
    project: { name: 'Shop', description: ' ', memory: '## db\nTables\n\nUse tabs.' },
    contract: deriveSpecCompletionContract(own),
    existingFiles,
  });
}

test('an agent is told what to build, what is there, and what will be checked', () => {
  const text = goal('# Api\n## Implementation Files\n- `src/api.ts`\n\nRun `npm test`.');
  // The pattern takes top-level headings, so `## Implementation Files` is not among them. There is
  // no skills heading because the list is empty and empty sections are dropped.
  expect(text.match(/^# .*/gm)).toEqual([
    '# Project brief',
    '# Requirements to implement (read-only source: specs/api.md)',
    '# Api',
    '# Full project context',
    '# Project memory (what earlier specs in this build actually implemented)',
    '# Existing implementation files',
    '# Project rules (must follow, inherited from root to this project)',
    '# Completion contract (independently verified after you finish)',
    '# Instructions',
  ]);
  expect(text).toContain(
    '1. specs/db.md - db (already implemented)\n2. specs/api.md - api (current)',
  );
  // The general note now precedes the `db` section, the reverse of the fixture.
  expect(text).toContain('Use tabs.\n\n## db\nTables');
  expect(text).toContain('Expected deliverables:\n- src/api.ts');
  expect(text).toContain('(run these successfully before finish):\n- npm test');
});

test('the goal stays short, and says what it leaves out', () => {
  // Of 400 files 300 are listed, so `src/299.ts` is the last before the omission line.
  const files = Array.from({ length: 400 }, (_, index) => `src/${index}.ts`);
  const text = goal('x'.repeat(100_000), files);
  expect(text.length).toBeLessThan(40_000);
  expect(text).toContain('[Content truncated by Orvane');
  expect(text).toContain('src/299.ts\n... additional files omitted');
  // A catalog line takes 185 characters here, so 80 of them need 14,800, while the catalog has to
  // end by 8000.
  const skill = { title: 't'.repeat(90), fileName: 'f'.repeat(90), content: 'c'.repeat(900) };
  const skills = buildSkillsPrompt(
    Array.from({ length: 80 }, () => skill),
    12_000,
  );
  expect(skills.length).toBeLessThanOrEqual(12_000);
  expect(skills).toMatch(/… \d+ additional skill\(s\)/);
  expect(skills).toContain('### ttt');
});
