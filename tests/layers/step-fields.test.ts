import { existsSync, globSync, readFileSync } from 'node:fs';
import { dirname, resolve } from 'node:path';

import { expect, test } from 'vitest';

import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import { workflowStepSchema } from '#shared/workflow/definition';

import { stepMeta } from '../../src/ui/screens/workflows/step-catalog/step-catalog';

const MAIN = resolve(import.meta.dirname, '../../src/main');
const READERS = ['steps', 'step-kit', 'engine', 'knowledge'].map((floor) => resolve(MAIN, floor));
const CONTROL = ['CONDITION', 'SWITCH', 'ERROR_HANDLER'];

/** The code of a handler, with what it imports from its surroundings. The engine runs control steps. */
function handlerCode(type: StepType): string {
  const name = CONTROL.includes(type) ? 'control-step' : type.toLowerCase().replaceAll('_', '-');
  const [entry = name] = globSync(`{steps/*,engine/executor}/${name}.ts`, { cwd: MAIN });
  const files = new Set([resolve(MAIN, entry)]);
  let code = '';
  for (const file of files) {
    const text = readFileSync(file, 'utf8');
    // To show an input in the record of a step is not to use it.
    code += text.replace(/\n {2}summary: [^]*?(?=\n {2}[a-z]|\n\})/, '');
    if (CONTROL.includes(type)) break;
    // Some read their inputs with the rules that the editor has too.
    for (const [, path = ''] of text.matchAll(/from '#shared\/(steps\/[^']+-config)'/g)) {
      files.add(resolve(MAIN, '../shared', `${path}.ts`));
    }
    for (const [, path = ''] of text.matchAll(/from '(\.[^']+)'/g)) {
      const imported = `${resolve(dirname(file), path)}.ts`;
      const mayReadInputs =
        READERS.some((floor) => imported.startsWith(floor)) || imported.endsWith('run-policy.ts');
      if (mayReadInputs && existsSync(imported)) files.add(imported);
    }
  }
  return code;
}

/** The inputs that the rules of a type look at. */
function ruledInputs(type: StepType): Set<string> {
  const seen = new Set<string>();
  const step = workflowStepSchema.parse({ id: 'a', name: 'a', order: 1, type });
  step.inputs = new Proxy(step.inputs, {
    get(_, key) {
      seen.add(String(key));
      return undefined;
    },
  });
  STEPS[type].validate?.(step);
  STEPS[type].resultKeys?.(step);
  return seen;
}

test('a step reads every input that the editor asks for', () => {
  const unread = STEP_TYPES.flatMap((type) => {
    const code = handlerCode(type);
    const ruled = ruledInputs(type);
    const isRead = (key: string) =>
      ruled.has(key) ||
      new RegExp(`'${key}'|(?:[iI]nputs|given|configured)\\.${key}\\b`).test(code);
    const keys = (stepMeta(type).inputs ?? []).map((field) => field.key);
    return keys.filter((key) => !isRead(key)).map((key) => `${type}: ${key}`);
  });
  expect(unread).toEqual([]);
});
