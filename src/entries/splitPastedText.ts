import type { MultilineTextService } from '../controls/contracts';

/** Pasted text as one piece for each entry or item that it describes: by list markers when it is a list, else by lines. */
export function splitPastedText(
  text: string,
  { startsWithListIndicator, splittingStrategies, getTextAndIndentationPerLine }: MultilineTextService,
) {
  const splittingStrategy = startsWithListIndicator(text) ? splittingStrategies.listIndicator : splittingStrategies.newline;
  return getTextAndIndentationPerLine({ text, splittingStrategy }).map((piece) => piece.text);
}
