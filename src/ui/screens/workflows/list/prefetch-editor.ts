/** Has the code of the editor there before the user opens it. */
export function prefetchWorkflowEditor(): void {
  void import('../editor/workflow-editor');
}
