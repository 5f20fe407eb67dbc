/** Replaces the characters that a file system refuses. The name cannot be a path, and is empty if nothing is left of it. */
export const toFileName = (name: string) =>
  name
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, '_')
    // Windows drops dots and blanks at the end, and a dot at the beginning hides the file
    .replace(/^[ .]+|(?<![ .])[ .]+$/g, '');
