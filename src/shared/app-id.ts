/** The identity that the operating system knows the application by. */
export const APP_ID = 'com.orvane.app';
