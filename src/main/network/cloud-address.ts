/** Where the cloud service is. */
export const CLOUD_ADDRESS = process.env['ORVANE_API_BASE_URL'] || 'https://api.orvane.app';
