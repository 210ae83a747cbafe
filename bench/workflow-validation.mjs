// Checks workflows of 200 and of 2,000 steps and shows how the time grows with the size: ordinary ones,
// and one whose steps all read a result that each of them publishes. Larger ones are refused at once.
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
/**
 * The bundle is never written to disk but imported from a data URL. Relative paths and package
 * names cannot be resolved from there, so everything has to be bundled. Base64 spares escaping
 * characters such as `#` and `%`.
 */
const code = Buffer.from(outputFiles[0].contents).toString('base64');
const { validateWorkflow, sampleStep, sampleWorkflow } = await import(
  `data:text/javascript;base64,${code}`
);

/** Blocks of five steps that read each other's results; one of them has two lanes. */
function workflow(size, executionMode) {
  // A block has three steps at the top and one in each of its two lanes, five together: 200 steps
  // are 40 blocks. Sizes should be multiples of five.
  const steps = Array.from({ length: size / 5 }, (_, block) => {
    // Makes names unique to a block: `page` in block 3 is `page3`.
    const key = (name) => `${name}${block}`;
    // Both lanes publish the same `choice` of their block, which the summary after them reads.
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
    // Ties each block to the one before, so that reads run through the whole workflow. The first
    // block has none to read.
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
  // Only top-level steps are chained, each to its predecessor; those inside lanes get no
  // dependency here. 200 steps give a chain of 120.
  const chain = steps.map((step, index) => ({
    ...step,
    dependsOn: index > 0 ? [steps[index - 1].id] : [],
  }));
  // The round trip leaves plain data without shared objects or undefined fields, like a document
  // read from storage.
  return JSON.parse(JSON.stringify(sampleWorkflow(chain, { executionMode })));
}

/**
 * Every step both reads and publishes `totalEdits`. Comparing each reader with each publisher
 * would take 40,000 pairs at 200 steps and 4,000,000 at 2,000, so such a check would show up as
 * about 100 times the time.
 */
function sharedResult(size) {
  const steps = Array.from({ length: size }, (_, index) =>
    sampleStep(`step${index}`, 'VARIABLE_SET', {
      key: 'totalEdits',
      value: '{{ results.totalEdits }}',
    }),
  );
  return sampleWorkflow(steps, { executionMode: 'DAG' });
}

function milliseconds(document) {
  const times = Array.from({ length: 30 }, () => {
    const start = performance.now();
    validateWorkflow(document);
    return performance.now() - start;
  });
  // Without a comparator, numbers would be sorted as text. Of 30 times this takes the one at index
  // 15, so the number of rounds has to stay even.
  return times.sort((a, b) => a - b)[times.length / 2];
}

const workflows = {
  'One after another': (size) => workflow(size, 'SEQUENTIAL'),
  'As dependencies allow': (size) => workflow(size, 'DAG'),
  'One result of all steps': sharedResult,
};
for (const [name, make] of Object.entries(workflows)) {
  // Warms up the validation for this kind of workflow before anything is timed.
  milliseconds(make(200));
  const [small, large, refused] = [200, 2000, 27_000].map((size) => milliseconds(make(size)));
  console.log(
    `${name}: 200 steps ${small.toFixed(1)} ms, 2,000 steps ${large.toFixed(1)} ms, ${(large / small).toFixed(1)} times the time for 10 times the steps; 27,000 steps ${refused.toFixed(1)} ms`,
  );
}
