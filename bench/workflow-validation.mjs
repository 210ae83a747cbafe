// Checks workflows of 200 and of 2,000 steps and shows how the time grows with the size.
// Run it with `node bench/workflow-validation.mjs`.
import './own-node.mjs';

import { build } from 'esbuild';

const { outputFiles } = await build({
  stdin: {
    contents: `
      export { validateWorkflow } from '#shared/workflow/workflow-schema';
      export { sampleStep, sampleWorkflow } from '#shared/workflow/samples';`,
    resolveDir: import.meta.dirname,
  },
  bundle: true,
  format: 'esm',
  write: false,
});
const code = Buffer.from(outputFiles[0].contents).toString('base64');
const { validateWorkflow, sampleStep, sampleWorkflow } = await import(
  `data:text/javascript;base64,${code}`
);

/** Blocks of five steps that read each other's results; one of them has two lanes. */
function workflow(size, executionMode) {
  const steps = Array.from({ length: size / 5 }, (_, block) => {
    const key = (name) => `${name}${block}`;
    const lane = (kind) => ({
      id: kind,
      label: '',
      kind,
      condition: {
        match: 'all',
        rules: [{ variable: `results.${key('page')}.ok`, operator: 'isTrue', value: '' }],
      },
      steps: [
        sampleStep(key(kind), 'VARIABLE_SET', {
          key: key('choice'),
          value: `{{ results.${key('page')}.body }}`,
        }),
      ],
    });
    const previous = block > 0 ? `{{ results.summary${block - 1} }}` : '';
    return [
      sampleStep(key('page'), 'HTTP_REQUEST', {
        url: `https://example.com/${previous}`,
        responseKey: key('page'),
      }),
      sampleStep(key('if'), 'CONDITION', {}, { branches: [lane('when'), lane('else')] }),
      sampleStep(key('summary'), 'AI_TRANSFORM', {
        prompt: `Summarise {{ results.${key('choice')} }} and {{ results.page0.status }}`,
        outputKey: key('summary'),
      }),
    ];
  }).flat();
  const chain = steps.map((step, index) => ({
    ...step,
    dependsOn: index > 0 ? [steps[index - 1].id] : [],
  }));
  return JSON.parse(JSON.stringify(sampleWorkflow(chain, { executionMode })));
}

function milliseconds(document) {
  const { valid, errors } = validateWorkflow(document);
  if (!valid) throw new Error(errors[0].message);
  const times = Array.from({ length: 30 }, () => {
    const start = performance.now();
    validateWorkflow(document);
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[times.length / 2];
}

for (const mode of ['SEQUENTIAL', 'DAG']) {
  milliseconds(workflow(200, mode));
  const small = milliseconds(workflow(200, mode));
  const large = milliseconds(workflow(2000, mode));
  console.log(
    `${mode}: 200 steps ${small.toFixed(1)} ms, 2,000 steps ${large.toFixed(1)} ms, ${(large / small).toFixed(1)} times the time for 10 times the steps`,
  );
}
