/*
 * Hands exports of a task to the export service, either its output for a chosen target or a
 * snapshot in a format.
 */
import * as channels from '#shared/channels/task-export';

import { exportService } from '../../task-commands/export-service';
import { routesFor } from '../handle';

export const taskExportRoutes = routesFor(channels, {
  exportOutput: ({ id, target, previewFormat, outputPath }) =>
    exportService.exportTaskOutput(id, target, previewFormat, outputPath),
  exportSnapshot: ({ id, format }) => exportService.exportTaskSnapshot(id, format),
});
