import { isRecord } from '#shared/workflow/json-value';

/** What a tool may do to the data of its service. */
export type ToolPermission = 'read' | 'write' | 'destructive';

/** A tool that declares nothing counts as one that writes. */
export const effectiveToolPermission = (permission: ToolPermission | null | undefined) =>
  permission ?? 'write';

/** What an MCP server says about one of its tools; null when it says nothing. */
export function permissionFromMcpAnnotations(annotations: unknown): ToolPermission | null {
  if (!isRecord(annotations)) return null;
  const { readOnlyHint, destructiveHint } = annotations;
  if (readOnlyHint === true) return 'read';
  if (destructiveHint === true) return 'destructive';
  return readOnlyHint === undefined && destructiveHint === undefined ? null : 'write';
}
