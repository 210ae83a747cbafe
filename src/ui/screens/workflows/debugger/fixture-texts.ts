import type { WorkflowDebugFixture } from '#shared/records/workflow-debug';
import { type JsonRecord, isRecord, readExactJson } from '#shared/workflow/json-value';

/** The parts of a fixture that the user edits: how the field is called, and what a message says. */
export const FIXTURE_PARTS = [
  { key: 'input', label: 'Task input', name: 'Input' },
  { key: 'results', label: 'Prior results', name: 'Prior results' },
  { key: 'pinnedOutput', label: 'Expected output', name: 'Expected output' },
] as const;

type FixturePart = (typeof FIXTURE_PARTS)[number]['key'];
export type FixtureTexts = Readonly<Record<FixturePart, string>>;
export type FixtureData = Readonly<Record<FixturePart, JsonRecord>>;

export const jsonText = (value: unknown): string => JSON.stringify(value, null, 2);

/** What the fields show for a fixture, or for a step that has none. */
export function fixtureTexts(fixture?: WorkflowDebugFixture): FixtureTexts {
  const { input = { message: '' }, results = {}, pinnedOutput = {} } = fixture ?? {};
  return {
    input: jsonText(input),
    results: jsonText(results),
    pinnedOutput: jsonText(pinnedOutput),
  };
}

/** Throws the reason why the text is no JSON object. */
export function objectFromJson(text: string): JsonRecord {
  const value = readExactJson(text);
  if (!isRecord(value)) throw new Error('must be a JSON object');
  return value;
}
