import type { AiChatMessage, AiContentPart } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { providerSupportsVision } from '#shared/ai/vision';
import type { AiAttachment } from '#shared/worker-calls/ai';

/** Adds the images to the last message of the user, if the model can see them. */
export function withNativeImageParts(
  provider: ResolvedProvider,
  model: string,
  messages: readonly AiChatMessage[],
  attachments: readonly AiAttachment[] = [],
): readonly AiChatMessage[] {
  const images = attachments.flatMap(({ kind, mimeType, dataBase64 }): AiContentPart[] =>
    kind === 'image' && dataBase64
      ? [{ type: 'image_url', image_url: { url: `data:${mimeType};base64,${dataBase64}` } }]
      : [],
  );
  const last = messages.findLastIndex(({ role }) => role === 'user');
  const message = messages[last];
  if (images.length === 0 || !message || !providerSupportsVision(provider, model)) return messages;
  const parts = partsOf(message).filter((part) => part.type !== 'text' || part.text.trim());
  return messages.with(last, { ...message, content: [...parts, ...images] });
}

export function partsOf({ content }: AiChatMessage): readonly AiContentPart[] {
  return typeof content === 'string' ? [{ type: 'text', text: content }] : content;
}

/** The content of a data URL with its type, for protocols that want them apart. */
export function readDataUrl(url: string): { readonly mimeType: string; readonly data: string } {
  const [, mimeType, data] = /^data:([^;,]+);base64,(.*)$/s.exec(url) ?? [];
  return mimeType && data
    ? { mimeType, data }
    : { mimeType: 'application/octet-stream', data: url.slice(url.indexOf(',') + 1) };
}
