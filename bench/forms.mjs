// What a key press in a form costs, as ratios: to the 16 ms that a window has for one picture, and of
// a large form to one of a tenth of its size. Run it with `node bench/forms.mjs`.
import './own-node.mjs';

import { build } from 'esbuild';

const { outputFiles } = await build({
  stdin: {
    contents: `
      export { computeFormValues } from '#shared/forms/evaluation/compute-values';
      export { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
      export { validateFormValues } from '#shared/forms/evaluation/validate-values';
    `,
    resolveDir: import.meta.dirname,
  },
  bundle: true,
  format: 'esm',
  write: false,
});
const code = Buffer.from(outputFiles[0].contents).toString('base64');
const { computeFormValues, computeRuntimeState, validateFormValues } = await import(
  `data:text/javascript;base64,${code}`
);

const FRAME = 16;

const list = (length, make) => Array.from({ length }, (_, index) => make(index));

/** A form whose calculations build on each other, last one first, and whose rules read them. */
function formOf(size) {
  const fields = list(size, (index) => ({
    id: `f${index}`,
    key: `key${index}`,
    label: `Field ${index}`,
    type: 'number',
    required: true,
    validation: [{ id: 'v', type: 'min', value: 0 }],
  }));
  const totals = size / 4;
  const calculations = list(totals, (index) => ({
    id: `c${index}`,
    targetFieldId: `f${index}`,
    operation: 'sum',
    sourceFieldIds: [
      `f${index + 1}`,
      ...list(5, (more) => `f${totals + ((index + more) % totals)}`),
    ],
  }));
  const rules = list(size / 2, (index) => ({
    id: `r${index}`,
    when: {
      operator: 'or',
      conditions: list(4, (more) => ({
        id: `${more}`,
        fieldId: `f${(index + more) % size}`,
        operator: 'greater-than',
        value: '5',
      })),
    },
    actions: [
      { id: 'a', type: 'require', target: 'field', targetId: `f${size - 1 - index}` },
      {
        id: 'b',
        type: 'set-value',
        target: 'field',
        targetId: `f${size - 1 - (index % totals)}`,
        value: index,
      },
    ],
  }));
  const values = Object.fromEntries(fields.map(({ key }, index) => [key, index % 10]));
  return { fields, layout: { sections: [], rules, calculations }, values };
}

/** All that a window calculates after a key, errors shown: the middle of many times, in milliseconds. */
function keyPress({ fields, layout, values }) {
  const times = list(200, (turn) => {
    const start = performance.now();
    const after = computeFormValues(fields, layout, { ...values, [fields.at(-1).key]: turn });
    computeRuntimeState(fields, layout, after);
    validateFormValues(fields, layout, after);
    return performance.now() - start;
  });
  return times.toSorted((one, other) => one - other)[100];
}

const [small, large] = [keyPress(formOf(20)), keyPress(formOf(200))];
console.log(
  `200 fields, 100 rules, 50 calculations: ${((100 * large) / FRAME).toFixed(1)} % of a picture`,
);
console.log(`ten times the form: ${(large / small).toFixed(1)} times the work`);
