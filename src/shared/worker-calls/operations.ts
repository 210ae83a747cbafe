/*
 * Ties the name of each worker operation to the types of its payload and result, and offers the
 * same names as constants. `CallsOf` groups them by the worker that serves them, `WorkerOperation`
 * flattens its keys into one union, and `WORKER_OPS` is checked against that union, so a misspelt
 * constant fails to compile. The check runs one way: an operation added to `CallsOf` alone still
 * compiles, so add its constant by hand. The imports are types and vanish at run time, which
 * leaves the constants as the sole value here.
 */
import type * as ai from './ai';
import type * as build from './build';
import type * as document from './document';
import type * as git from './git';

/** What each worker can be asked for, with what an operation takes and gives. */
export interface CallsOf {
  /**
   * All but `ai:testConnection` are built on `AiCall`, which adds the provider to the payload and
   * `__usage` to the result. The connection test takes a provider too, but its result carries no
   * usage by this type.
   */
  ai: {
    'ai:analyzePrompt': ai.AnalyzePrompt;
    'ai:generatePlan': ai.GeneratePlan;
    'ai:generateTasks': ai.GenerateTasks;
    'ai:executeTask': ai.ExecuteTask;
    'ai:fixBuildErrors': ai.FixBuildErrors;
    'ai:fixDependencyConflict': ai.FixDependencyConflict;
    'ai:summarize': ai.Summarize;
    'ai:clarifyWorkflow': ai.ClarifyWorkflow;
    'ai:generateWorkflow': ai.GenerateWorkflow;
    'ai:chat': ai.Chat;
    'ai:embed': ai.Embed;
    'ai:testConnection': ai.TestConnection;
  };
  build: {
    'build:verify': build.Verify;
    'build:detectAdapter': build.DetectAdapter;
  };
  /**
   * `git:index` reports its framework with the same union as `build:detectAdapter`, so a change to
   * `Framework` reaches both.
   */
  git: {
    'git:clone': git.Clone;
    'git:commit': git.Commit;
    'git:status': git.Status;
    'git:index': git.Index;
  };
  /**
   * The prefix of a name does not tell its worker: `document:readPage` belongs to `pdf`. The three
   * generate operations share one type whose payload names no target format, so the operation name
   * alone selects it.
   */
  pdf: {
    'pdf:extract': document.ExtractPdf;
    'pdf:extractFromBase64': document.ExtractPdfFromBase64;
    'pdf:render': document.RenderPdf;
    'document:extractDocx': document.ExtractDocx;
    'document:extractDocxFromBase64': document.ExtractDocxFromBase64;
    'document:extractXlsx': document.ExtractXlsx;
    'document:extractXlsxFromBase64': document.ExtractXlsxFromBase64;
    'document:extractPptx': document.ExtractPptx;
    'document:readPage': document.ReadPage;
    'document:layOut': document.LayOut;
    'document:generateDocx': document.Generate;
    'document:generateXlsx': document.Generate;
    'document:generatePptx': document.Generate;
    'document:drawQrCode': document.DrawQrCode;
  };
}

/**
 * The mapped type turns each worker into the union of its own keys, and the index at the end joins
 * these unions. `keyof CallsOf[keyof CallsOf]` would keep just the keys common to all workers,
 * which is `never`.
 */
export type WorkerOperation = { [Worker in keyof CallsOf]: keyof CallsOf[Worker] }[keyof CallsOf];

/** Every operation by its area. The "pdf" worker serves the area "document" too. */
export const WORKER_OPS = {
  ai: {
    analyzePrompt: 'ai:analyzePrompt',
    generatePlan: 'ai:generatePlan',
    generateTasks: 'ai:generateTasks',
    executeTask: 'ai:executeTask',
    fixBuildErrors: 'ai:fixBuildErrors',
    fixDependencyConflict: 'ai:fixDependencyConflict',
    summarize: 'ai:summarize',
    clarifyWorkflow: 'ai:clarifyWorkflow',
    generateWorkflow: 'ai:generateWorkflow',
    chat: 'ai:chat',
    embed: 'ai:embed',
    testConnection: 'ai:testConnection',
  },
  build: {
    verify: 'build:verify',
    detectAdapter: 'build:detectAdapter',
  },
  git: {
    clone: 'git:clone',
    commit: 'git:commit',
    status: 'git:status',
    index: 'git:index',
  },
  pdf: {
    extract: 'pdf:extract',
    extractFromBase64: 'pdf:extractFromBase64',
    render: 'pdf:render',
  },
  document: {
    extractDocx: 'document:extractDocx',
    extractDocxFromBase64: 'document:extractDocxFromBase64',
    extractXlsx: 'document:extractXlsx',
    extractXlsxFromBase64: 'document:extractXlsxFromBase64',
    extractPptx: 'document:extractPptx',
    readPage: 'document:readPage',
    layOut: 'document:layOut',
    generateDocx: 'document:generateDocx',
    generateXlsx: 'document:generateXlsx',
    generatePptx: 'document:generatePptx',
    drawQrCode: 'document:drawQrCode',
  },
} as const satisfies Readonly<Record<string, Readonly<Record<string, WorkerOperation>>>>;
