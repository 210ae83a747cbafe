/*
 * Puts together what a model reads before the conversation: fixed sentences, passages of the
 * chosen documents, the user's folder, the connector tools and the skills that fit the message.
 * The parts stand in a list in reading order; those that do not apply drop out, and the joined
 * text is redacted once at the end, so a new part belongs in that list. Folder and skills are
 * extras: when reading them fails, a warning is logged and the answer goes on without them.
 */
import { messageOf } from '#shared/errors';
import type { ConnectorTool } from '#shared/records/connector';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { startOf } from '#shared/text/start-of';

import { createLogger } from '../core/logger';
import { type AppliedSkills, skillsForAssistantMessage } from './applied-skills';
import { assistantToolPrompt } from './connector-tools';
import { folderTexts } from './folder-texts';
import type { KnowledgeScope } from './knowledge-scope';
import { buildProjectContext } from './project-context';

const log = createLogger('assistant-service');

/**
 * Counts the passages alone; the heading and the mark of a cut come on top.
 */
const MAX_KNOWLEDGE_CHARS = 5000;

interface Situation {
  readonly message: string;
  /** The latest of the conversation; the message is the last of them. */
  readonly questions: readonly string[];
  readonly projectPath: string | undefined;
  readonly knowledge: KnowledgeScope | undefined;
  /** What the chosen documents have on the message. */
  readonly passages: string;
  /** Whether images were sent that the model cannot look at. */
  readonly isBlind: boolean;
  readonly tools: readonly ConnectorTool[];
}

/** What the model is told before the conversation, and the skills that it is told to follow. */
export async function instructionsFor({
  message,
  questions,
  projectPath,
  knowledge,
  passages,
  isBlind,
  tools,
}: Situation): Promise<{ readonly text: string; readonly skillsUsed: readonly string[] }> {
  const skills = applySkills(message, projectPath);
  // A condition that does not hold leaves undefined, false or an empty string here, and the filter
  // below drops them all. A blank line between sections therefore has to be a line break inside a
  // part, as an empty part would vanish.
  const parts = [
    'You are Orvane Assistant, a helpful and professional AI assistant.',
    `Today is ${today()}.`,
    projectPath &&
      "Answer about the user's folder from the project context below: about its files, and about the code, structure and architecture of a project. Refer to the actual files.",
    knowledge && focusOn(knowledge),
    !projectPath &&
      !knowledge &&
      'Answer directly in this chat. Never say that you ran a workflow, unless the user used workflow mode.',
    isBlind
      ? 'When files are attached, use the text that was extracted from them. Say that this text-only model cannot see the attached image, and invent no visual details.'
      : 'When files are attached, use them: rely on the text that was extracted from them and on the images that are supplied.',
    'Be concise, accurate and practical. Use Markdown where it helps.',
    'Pages are shown without scripts: write all of their content as HTML.',
    knowledge && passages && knowledgeSection(knowledge, passages),
    projectPath && (await projectSection(projectPath, questions)),
    assistantToolPrompt(tools),
    skills.text &&
      `\n## Skills for this request\nFollow these instructions where they apply.\n${skills.text}`,
  ];
  // What a model reads leaves this machine.
  const text = redactSensitiveData(parts.filter(Boolean).join('\n'));
  return { text, skillsUsed: skills.names };
}

/** As "Saturday, 2 January 2027". */
function today(): string {
  // Both halves come from one moment, so weekday and date still agree around midnight. They are
  // formatted apart because dateStyle cannot be combined with weekday: that throws a TypeError.
  const day = new Date();
  const weekday = day.toLocaleDateString('en-GB', { weekday: 'long' });
  return `${weekday}, ${day.toLocaleDateString('en-GB', { dateStyle: 'long' })}`;
}

const focusOn = ({ documents, label }: KnowledgeScope): string =>
  documents.length === 1
    ? `This conversation is about the document “${label}”. It is your primary source. Say plainly when it does not cover the answer.`
    : `Search only the ${documents.length} documents that the user selected. Bring together what several passages say, name the document that something comes from where that is useful, and say plainly when the answer is not covered.`;

function knowledgeSection({ label }: KnowledgeScope, passages: string): string {
  // 5000 characters go along whole; from 5001 on the text is cut and an ellipsis on its own line
  // tells the model that there was more.
  const shown =
    passages.length > MAX_KNOWLEDGE_CHARS
      ? `${startOf(passages, MAX_KNOWLEDGE_CHARS)}\n…`
      : passages;
  return `\n## Selected Knowledge: ${label}\nAnswer from this retrieved context. 'pages' in a source line is the length of the whole file, not the passage's page.\n${shown}`;
}

/**
 * Both texts or none: if the second one fails, the finished first one is left out too. The await
 * inside the try is needed, since a returned promise would reject past the catch.
 */
async function projectSection(folder: string, questions: readonly string[]): Promise<string> {
  try {
    return `\n${await buildProjectContext(folder)}\n${await folderTexts(folder, questions)}`;
  } catch (error) {
    log.warn('Could not read project context', { folder, error: messageOf(error) });
    return '';
  }
}

function applySkills(message: string, projectPath: string | undefined): AppliedSkills {
  try {
    return skillsForAssistantMessage(message, projectPath);
  } catch (error) {
    log.warn('Skills could not be applied to this chat turn', { error: messageOf(error) });
    // The empty text drops the skills section, and the empty names keep the caller from reporting
    // skills that the model never got.
    return { names: [], text: '' };
  }
}
