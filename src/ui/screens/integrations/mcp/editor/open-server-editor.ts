import type { Dialog } from '@angular/cdk/dialog';

import type { McpServerConfig } from '#shared/records/mcp-server';

import { openDialog } from '../../../../kit/dialog/open-dialog';

/** Resolves with the saved server, or with nothing when the user leaves without saving. */
export async function openMcpServerEditor(
  dialog: Dialog,
  server?: McpServerConfig,
): Promise<McpServerConfig | undefined> {
  const { McpServerEditorComponent } = await import('./server-editor');
  return openDialog<McpServerConfig>(dialog, McpServerEditorComponent, {
    data: server,
    autoFocus: '.qx-input',
    ariaLabel: server ? 'Edit this tool' : 'Connect your own tool',
  });
}
