/** What the thread that makes the sample data does. */
export interface DemoDataCalls {
  /** Puts the sample data of the day into the file, unless it is there already. */
  refresh: {
    input: { readonly file: string; readonly now: Date };
    result: DemoDataRefresh;
  };
}

export interface DemoDataRefresh {
  /** Names the data that was made. Nothing when the file had the data of the day. */
  readonly stamp?: string;
  /** Why the tasks that the user changed in the previous file are not in the new one. */
  readonly editsLost?: string;
}
