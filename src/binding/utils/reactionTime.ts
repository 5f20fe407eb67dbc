/** Nobody reacts to a moved row in less than this time in milliseconds. A click on it was meant for what was in its place before. */
export const reactionTime = 400;
