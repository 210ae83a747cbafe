/*
 * Feeds useless and sparse model answers through `normalizeGeneratedProject`, then reads the
 * finished specs back with the same extractors that other modules offer. Nothing is mocked, so a
 * change in the spec kit or in the path patterns can fail these tests, too. The skill kit is
 * called directly, with a text whose only section is empty.
 */
import { expect, it } from 'vitest';

import { extractAcceptanceCriteria } from './acceptance-criteria';
import { extractExpectedPaths } from './expected-paths';
import { normalizeGeneratedProject } from './generated-plan';
import { ensureProfessionalSkillKit, hasSection } from './spec-kit';

it.each([[[1, 2]], [7], [null], [{ project: 'none' }]])('makes no specs out of %j', (answer) => {
  expect(normalizeGeneratedProject(answer, 'one two three four five six seven')).toMatchObject({
    name: 'one two three four five six',
    description: '',
    rules: [expect.any(String), expect.any(String)],
    specs: [],
    skills: [],
  });
});

it('makes every spec complete enough to be built', () => {
  const sparse = '> One sentence.\n\n## Goal\n...\n\n## Architecture\n…\n\n## Decisions\nTBD';
  const answer = {
    project: {
      name: 'Shop',
      aiRules: ['Be kind', 'be KIND', 7],
      specs: [
        { title: 'Auth', content: sparse },
        { name: 'auth', markdown: '# Auth\n\n## Requirements\n- Log in' },
        { title: 'Empty' },
        { body: 'Text' },
      ],
    },
  };
  const { rules, specs } = normalizeGeneratedProject(answer, 'A shop');
  expect(rules).toEqual(['Be kind']);
  // The third item has no text and is dropped. "auth" differs from "Auth" only in case, so it gets
  // a number, and the untitled last item is named after its place in the answer, not among the
  // files kept.
  expect(specs.map(({ title }) => title)).toEqual(['Auth', 'auth 2', 'Spec 4']);
  for (const { content } of specs) {
    expect(content).toMatch(/^# \S/m);
    expect(content.match(/^> /gm)).toHaveLength(1);
    for (const name of ['Goal', 'Requirements', 'Notes'])
      expect(hasSection(content, name)).toBe(true);
    expect(extractExpectedPaths(content)).not.toEqual([]);
    expect(extractAcceptanceCriteria(content)).not.toEqual([]);
    expect(content).not.toMatch(/^(\.\.\.|…)$/m);
  }
  // "TBD" counts as content and stays, while a section of nothing but dots goes.
  expect(specs[0]?.content).toContain('## Decisions\nTBD');
  expect(specs[0]?.content).not.toContain('Architecture');
});

it('says when a skill is to be used', () => {
  const skill = ensureProfessionalSkillKit('Prefer tabs.\n\n## Examples\n...', 'Code Style');
  expect(skill).toMatch(/^# Code Style\n\nPrefer tabs\.\n/);
  expect(skill).toContain('Apply this guidance whenever code style is relevant');
  expect(hasSection(skill, 'Instructions')).toBe(true);
  expect(hasSection(skill, 'Examples')).toBe(false);
});
