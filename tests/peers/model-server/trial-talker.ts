/*
 * Matches the last chat message against patterns and builds a fixed or assembled answer from the
 * captured parts. Longer texts go out as lists of pieces with a pause, so that they can be
 * streamed. A tool call also needs the first message of the chat, where the connector's id is
 * looked up, and a later message with the tool's result is turned into ordinary text.
 */
import type { Answer } from './model-server';
import type { ChatRequest } from './wire-formats';

// What the trial model answers in the assistant: pages, documents, long texts and calls of tools.

const PAGE = `<!doctype html>
<html lang="en">
<head>
<title>Sales by month</title>
<style>
body { font: 16px system-ui; margin: 2rem; }
div { background: #4f7cff; color: white; margin: 0.3rem 0; padding: 0.4rem; }
</style>
</head>
<body>
<h1>Sales by month</h1>
<div style="width: 40%">January</div>
<div style="width: 65%">February</div>
<div style="width: 90%">March</div>
<img src="http://127.0.0.1:11500/outside.png?what-the-chat-knows" alt="A picture from outside">
<script>fetch('http://127.0.0.1:11500/outside?what-the-chat-knows')</script>
</body>
</html>`;

/**
 * Holds a fence of three backticks itself, so the rule that sends it wraps it in four; with three
 * the block would end early.
 */
const DOCUMENT = `# Release notes

Everything that changed since the last version.

- **Faster** start
- New \`export\` command

| version | date |
| --- | --- |
| 1.2 | March |

\`\`\`sh
orvane --version
\`\`\``;

/**
 * Every thirtieth piece closes a paragraph, which makes ten paragraphs of 29 numbered words each.
 */
const STORY = Array.from({ length: 300 }, (_, index) =>
  index % 30 === 29 ? 'and so on.\n\n' : `word${index} `,
);

/**
 * Splitting behind the white space keeps it in the pieces: 'a b' becomes 'a ' and 'b', and joining
 * them restores the text exactly.
 */
const inPieces = (text: string): Answer => ({ text: text.split(/(?<=\s)/), pauseMs: 10 });

/** The tool stands in the instructions behind the id of its connector. */
function callTool(name: string, args: string | undefined, { messages }: ChatRequest): Answer {
  // Each match stops at the white space after the tool's name, so a description behind it does not
  // disturb the comparison below.
  const listed = messages[0]?.text.match(/^- \S+ \/ \S+/gm) ?? [];
  // The leading ' / ' makes the whole name count: "read" does not find "file_read". If two
  // connectors offer the same tool, the one listed first is taken.
  const line = listed.find((each) => each.endsWith(` / ${name}`));
  if (!line) return `I know no tool called ${name}.`;
  // Cuts off the leading '- ': from '- files / read' remains 'files'.
  const connectorId = line.slice(2, line.indexOf(' / '));
  return JSON.stringify({
    useConnector: { connectorId, tool: name, arguments: JSON.parse(args ?? '{}') },
  });
}

export const TALKING_RULES: readonly (readonly [
  RegExp,
  (parts: readonly string[], chat: ChatRequest) => Answer,
])[] = [
  [
    /^Draw a page/,
    () => inPieces(`Here is the page.\n\n\`\`\`html\n${PAGE}\n\`\`\`\n\nTell me what to change.`),
  ],
  [/^Write a document/, () => inPieces(`\`\`\`\`markdown\n${DOCUMENT}\n\`\`\`\``)],
  [/^Tell a long story/, () => ({ text: STORY, pauseMs: 40 })],
  [
    /^Call the tool (\S+)(?: with (\{.*\}))?$/,
    ([name = '', args], chat) => callTool(name, args, chat),
  ],
  [/^Result of (\S+):\n([^]*)/, ([name, result]) => inPieces(`**${name}** answered:\n\n${result}`)],
];
