/**
 * Japanese keyboards can write digits, letters and signs in full width, such as １２０ and ￥. Returns the plain ones. Unlike NFKC, it
 * keeps characters that mean something else, such as the ² of "12²".
 */
export const toHalfWidth = (text: string): string =>
  text.replace(/[！-～]/g, (character) => String.fromCharCode(character.charCodeAt(0) - 0xfee0)).replaceAll('￥', '¥');
