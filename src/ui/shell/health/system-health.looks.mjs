const GB = 1024 ** 3;
const up = { database: 'up', scheduler: 'up', providers: 'up', workers: 'up', mcpServers: 'up' };
const answers = {
  'logs:get': () => [],
  'metrics:health': () => up,
  'metrics:system': () => ({
    queueSize: 3,
    tasksExecuted: 1284,
    tasksFailed: 17,
    buildSuccessRate: 0.857,
    tokenUsage: { total: 18_400_312 },
  }),
  'metrics:hardware': () => ({
    cpuCount: 16,
    totalMemoryBytes: 64 * GB,
    freeMemoryBytes: 21.4 * GB,
    gpuVramGb: null,
    disk: { freeBytes: 212 * GB, totalBytes: 931 * GB, low: false },
  }),
  'logs:exportSupportBundle': () => ({
    path: '/home/ada/.orvane/logs/exports/orvane-support-2027-03-05T13-03-22-000Z.json',
    fileName: 'orvane-support-2027-03-05T13-03-22-000Z.json',
    directory: '/home/ada/.orvane/logs/exports',
    bytes: 48_200,
    entries: 31,
  }),
};

const open = (page) => page.locator('button.version').click();

export const address = '/logs';

export const looks = {
  content: { answers, act: open },
  exported: {
    answers: { ...answers, 'metrics:health': () => ({ ...up, workers: 'degraded' }) },
    act: async (page) => {
      await open(page);
      await page.getByText('Export Support Bundle').click();
    },
  },
  failed: {
    answers: {
      ...answers,
      'metrics:checkConnectivity': () => false,
      'metrics:health': () => {
        throw new Error('The main process is busy.');
      },
    },
    act: open,
  },
};
