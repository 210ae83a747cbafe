export { workspaceWatcher } from '../workspaces/workspace-watcher';
