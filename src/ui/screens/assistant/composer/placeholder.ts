/*
 * Words the placeholder of the message field by the first case that applies. A reached limit comes
 * before a missing agent, and both come before whatever has been chosen. Signals are read during
 * the call, so a `computed` around it follows them.
 */
import type { ChatContext } from '../context/chat-context';

/**
 * Added only where Enter is the next step, not where a form is to be run.
 */
const KEYS = '…   (Enter to send, Shift+Enter for a new line)';

interface Situation {
  /** The chat takes no further message. */
  readonly isFull: boolean;
  readonly needsAgent: boolean;
  readonly context: Pick<
    ChatContext,
    'app' | 'appAwaitsRun' | 'collection' | 'document' | 'workflow'
  >;
}

/** What will happen with the next message. */
export function placeholderFor({ isFull, needsAgent, context }: Situation): string {
  if (isFull) return 'Chat turn limit reached. Please start a new chat.';
  if (needsAgent) return 'Configure an AI agent on the AI Agents page before chatting…';
  const app = context.app();
  // An app that has already run falls through to its own wording near the end.
  if (app && context.appAwaitsRun()) {
    return `Fill in the form above and click Run to run "${app.name}"…`;
  }
  const collection = context.collection();
  if (collection) {
    const { documents, model } = collection;
    return `Search ${documents.length} documents indexed with ${model}${KEYS}`;
  }
  const document = context.document();
  if (document) {
    return `Ask about ${document.title ? `"${document.title}"` : 'this document'}${KEYS}`;
  }
  const workflow = context.workflow();
  if (workflow) return `Type your request to run "${workflow.name}"${KEYS}`;
  if (app) return `Ask about "${app.name}", or fill in its form above and press Run…`;
  return `Message the assistant${KEYS}`;
}
