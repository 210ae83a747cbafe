/** What stands in a step's log where an attempt goes on with the run of the one before it. */

export const DONE_EARLIER = '(resumed — completed in a previous run)';

/** Of the step that ran when the process ended. */
export const BROKEN_OFF = 'Orvane ended while this step ran.';
