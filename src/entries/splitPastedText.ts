import type { MultilineTextService } from '../controls/contracts';

/** Splits pasted text into one piece per entry or item: by list markers if it is a list, otherwise by lines. */
export function splitPastedText(
  text: string,
  { startsWithListIndicator, splittingStrategies, getTextAndIndentationPerLine }: MultilineTextService,
) {
  const splittingStrategy = startsWithListIndicator(text) ? splittingStrategies.listIndicator : splittingStrategies.newline;
  return getTextAndIndentationPerLine({ text, splittingStrategy }).map((piece) => piece.text);
}
