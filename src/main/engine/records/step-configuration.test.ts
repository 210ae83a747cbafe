import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { sampleContext } from '../../step-kit/step-context.fixture';
import { getStepHandler } from '../../steps/handlers';
import { describeStepConfiguration } from './step-configuration';

test.each<[type: StepType, inputs: JsonRecord, summary: string]>([
  ['DATA_MAPPING', { mappings: [{ key: 'a' }, {}] }, 'variables=2 mappings → results.a, results.?'],
  ['DATA_MAPPING', {}, 'variables=0 mappings'],
  [
    'AGENT_ROUTER',
    { routes: 'billing: x\nsupport: y\n\nsales\nlegal: z' },
    'routes=4 route(s): billing, support, sales, …, outputKey=route, model=default',
  ],
  ['HUMAN_APPROVAL', {}, 'message=Approve?, timeout=5min, onReject=fail'],
  ['MERGE', {}, 'sources=not set, strategy=object, requireAll=true, outputKey=merged'],
  [
    'HTTP_REQUEST',
    { url: 'https://x.test/{{ results.id }}', method: 'post' },
    'source=manual, method=POST, url=https://x.test/7, responseKey=httpResponse',
  ],
  [
    'GIT_PULL',
    { Authorization: 'x', list: [1], record: {}, text: 'a\n b', empty: '' },
    'Authorization=[redacted], list=[1 item], record={...}, text=a b, empty=',
  ],
  ['GIT_PULL', {}, 'No configurable inputs.'],
])('%s with %j', async (type, inputs, summary) => {
  const context = sampleContext({ id: 7 });
  const handler = await getStepHandler(type);
  expect(describeStepConfiguration(sampleStep('a', type, inputs), context, handler)).toBe(summary);
});
