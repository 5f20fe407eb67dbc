/** The draft of what was typed into open forms when the page or the session ended. */
export const formDraftKey = 'tavrin-texts-of-open-forms';
