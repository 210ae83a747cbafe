/*
 * Starts the model server on a fixed port with the trial model behind it, prints the base address
 * for each protocol, and then writes one line for each request when its answer ends.
 */
import { parseArgs } from 'node:util';

import { startModelServer, type ServerCall } from './model-server';
import { answerAsTrialModel } from './trial-model';

// Lets the whole application be tried without an outside model: `--port` sets another port, such as
// that of a local runtime, 11434.

const { values } = parseArgs({ options: { port: { type: 'string', default: '11500' } } });

const { baseUrls } = await startModelServer({
  port: Number(values.port),
  answer: answerAsTrialModel,
  // The server does not wait for the report, which lasts as long as the answer.
  onCall: (call) => void report(call),
});

console.log('Add an agent with one of these protocols and addresses. Any key works.\n');
for (const [protocol, url] of Object.entries(baseUrls)) {
  console.log(`  ${protocol.padEnd(18)} ${url}`);
}
console.log(
  '\nAsk it to "simulate 429", "simulate an error", "simulate a break", "simulate silence", "simulate half an answer", "simulate a limit", "simulate a refusal" or "simulate a flood".\n\nIn the assistant, also: "Draw a page", "Write a document", "Tell a long story", "Call the tool NAME with {}".',
);

async function report({ request, ended }: ServerCall): Promise<void> {
  const started = performance.now();
  const end = await ended;
  // Without its query, "POST /v1/messages?beta=true" becomes "POST /v1/messages".
  const path = request.replace(/\?.*/, '');
  console.log(`${path} ${end} after ${Math.round(performance.now() - started)} ms`);
}
