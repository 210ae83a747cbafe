/** Files of task workspaces: `orvane-workspace-file://files/<task id>/<path>`, each part encoded. */
export const WORKSPACE_FILE_SCHEME = 'orvane-workspace-file';
