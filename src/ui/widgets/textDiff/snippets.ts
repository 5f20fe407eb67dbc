interface Snippet {
  text: string;
  added: boolean;
  removed: boolean;
}

/** A part of two compared texts. 0 is in both, 1 only in the new one, and -1 only in the old one. */
export type DiffPiece = readonly [kind: number, text: string];

const marker = '[...]';
const mostShown = 1000;

function shortenPiece(text: string, limit: number) {
  if (text.length <= limit + 3) return text;
  return `${text.slice(0, limit / 2)} ${marker} ${text.slice(-limit / 2)}`;
}

/** Shortens unchanged parts more than changed ones. */
export function makeSnippets(pieces: readonly DiffPiece[], shorten: boolean): Snippet[] {
  const snippets: Snippet[] = [];
  let shown = 0;
  for (const [kind, text] of pieces) {
    if (shorten && shown > mostShown) {
      snippets.push({ text: ` ${marker}`, added: false, removed: false });
      break;
    }
    const shownText = shorten ? shortenPiece(text, kind === 0 ? 50 : 100) : text;
    snippets.push({ text: shownText, added: kind === 1, removed: kind === -1 });
    shown += shownText.length;
  }
  return snippets;
}
