/**
 * The longest time between the two clicks of a double click, in milliseconds. What takes the place
 * of something that was just clicked takes no click for as long: it was not meant.
 */
export const DOUBLE_CLICK_MS = 500;
