import type { TaskRefineEvent } from '#shared/records/chat-coding';

const KINDS = [
  'status',
  'thought',
  'tool',
  'edit',
  'command',
  'verification',
  'model',
  'warning',
  'error',
  'success',
];

/**
 * What an agent did, from the log that the chat keeps: "[edit] Patched file -- src/sum.ts". Lines of
 * another form belong to the entry before them.
 */
export function parseRunLog(log: string): TaskRefineEvent[] {
  const now = Date.now();
  const events: (TaskRefineEvent & { detail: string | null })[] = [];
  for (const [index, line] of log.split(/\r?\n/).entries()) {
    const [, kind = '', text = ''] = /^\[([^\]]+)\]\s+(.+)$/.exec(line.trim()) ?? [];
    const last = events.at(-1);
    if (KINDS.includes(kind)) {
      const [title, detail] = partsOf(text);
      events.push({ id: `hist-${index}-${now}`, at: '', kind, title, detail });
    } else if (last) {
      const more = line.trimEnd();
      last.detail = last.detail === null ? more || null : `${last.detail}\n${more}`;
    }
  }
  return events.map((event) => ({ ...event, detail: event.detail?.trimEnd() ?? null }));
}

function partsOf(text: string): [title: string, detail: string | null] {
  const end = text.search(/\s--\s/);
  return end === -1 ? [text, null] : [text.slice(0, end).trim(), text.slice(end + 3).trim()];
}
