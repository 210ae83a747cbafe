import type { AiChatMessage } from '#shared/ai/chat';

export const SYSTEM_PROMPT = `You are Orvane, an autonomous senior software engineer.
Rules:
- Produce correct, production-quality, idiomatic code that matches the existing project's conventions.
- Never invent files or APIs that are not justified by the provided context.
- Prefer the smallest change that satisfies the requirement.
- When asked for JSON, respond with ONLY valid JSON and no prose or markdown fences.
- Respect the repository's framework, language and build tooling.`;

/** The conversation of every operation that writes its own prompt. */
export function messages(userContent: string): AiChatMessage[] {
  return [
    { role: 'system', content: SYSTEM_PROMPT },
    { role: 'user', content: userContent },
  ];
}

/** A part of a prompt under a title of its own. */
export function section(title: string, ...lines: readonly string[]): string {
  return [`# ${title}`, ...lines].join('\n');
}

/** Puts a blank line between the parts of a prompt. */
export function prompt(...parts: readonly string[]): string {
  return parts.join('\n\n');
}
