import type { z } from 'zod';

import type { diagramConfigSchema } from '#shared/forms/field';
import { mermaidImageCode, mermaidImageUrl } from '#shared/templates/diagram-markdown';
import { isRecord, plainText } from '#shared/workflow/json-value';

export type DiagramConfig = z.infer<typeof diagramConfigSchema>;

interface DiagramField {
  readonly label: string;
  readonly required: boolean;
  readonly diagram?: DiagramConfig | undefined;
}

/** What a run gets of a diagram. Templates make an image of it. */
export interface DiagramObject {
  readonly engine: DiagramConfig['engine'];
  readonly source: string;
  readonly link: string;
  readonly markdown: string;
  /** Whether the user wants it in the document. */
  readonly included: boolean;
}

/** The first line of a diagram that the user leaves out. Both languages take it for a comment. */
const LEFT_OUT = "%% ' left out of the document\n";

export const diagramConfig = ({ diagram }: Pick<DiagramField, 'diagram'>): DiagramConfig =>
  diagram ?? { engine: 'mermaid' };

/** The source in a value of a form, or in one that a run has got before. */
export function diagramSource(value: unknown): string {
  const text = plainText(isRecord(value) ? value['source'] : value);
  return text.startsWith(LEFT_OUT) ? text.slice(LEFT_OUT.length) : text;
}

export const isDiagramIncluded = (value: unknown): boolean =>
  isRecord(value) ? value['included'] !== false : !plainText(value).startsWith(LEFT_OUT);

/** The value that a form holds. */
export const diagramValue = (source: unknown, included: boolean): string =>
  `${included ? '' : LEFT_OUT}${diagramSource(source)}`;

/** Where a service draws the diagram, or an empty text. */
export function diagramLink({ engine, urlTemplate = '' }: DiagramConfig, source: string): string {
  const diagram = source.trim();
  if (!diagram) return '';
  if (!urlTemplate.trim()) return engine === 'mermaid' ? mermaidImageUrl(diagram) : '';
  const encoded = engine === 'mermaid' ? mermaidImageCode(diagram) : plantUmlCode(diagram);
  const link = URL.parse(urlTemplate.trim().replaceAll('{encoded}', encoded));
  if (!link || !/^https?:$/.test(link.protocol)) return '';
  // They would end the address within Markdown.
  return link.href.replaceAll('(', '%28').replaceAll(')', '%29');
}

/** The form that needs no compression: "~h", and the bytes of the text. */
const plantUmlCode = (source: string): string =>
  `~h${[...new TextEncoder().encode(source)].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;

/** Nothing when there is no source. */
export function diagramObject(field: DiagramField, value: unknown): DiagramObject | undefined {
  const source = diagramSource(value).trim();
  if (!source) return undefined;
  const config = diagramConfig(field);
  const link = diagramLink(config, source);
  const image = `![${field.label.replace(/[[\]\s]+/g, ' ').trim()}](${link})`;
  const written = config.outputFormat === 'plain-link' ? link : image;
  return {
    engine: config.engine,
    source,
    link,
    markdown: link ? written : `\`\`\`${DIAGRAM_LANGUAGES[config.engine].fence}\n${source}\n\`\`\``,
    // Whoever must give one has no way to leave it out.
    included: field.required || isDiagramIncluded(value),
  };
}

interface DiagramLanguage {
  readonly name: string;
  readonly fence: string;
  /** Who draws it. */
  readonly badge: string;
  readonly summary: string;
  readonly example: string;
}

export const DIAGRAM_LANGUAGES: Readonly<Record<DiagramConfig['engine'], DiagramLanguage>> = {
  mermaid: {
    name: 'Mermaid',
    fence: 'mermaid',
    badge: 'Mermaid',
    summary: 'Mermaid source with live image preview',
    example: `flowchart LR
  request[Request] --> review{Approved?}
  review -- Yes --> done[Done]
  review -- No --> request`,
  },
  pictrove: {
    name: 'PlantUML',
    fence: 'plantuml',
    badge: 'Pictrove',
    summary: 'PlantUML source, saved as Pictrove link',
    example: `@startuml
actor Customer
Customer -> Service : Request
Service --> Customer : Answer
@enduml`,
  },
};
