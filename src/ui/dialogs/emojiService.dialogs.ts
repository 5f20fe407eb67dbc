import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Matches one character, or the two regional indicators of a flag, with an optional variation selector. */
const character = '(?:\\p{Regional_Indicator}{2}|.)[\\uFE0E\\uFE0F]?';
const change = '(?:[\\u0300-\\u036F\\uFE20-\\uFE2F\\u20D0-\\u20FF]|[\\u{1F3FB}-\\u{1F3FF}])?';
const oneSymbol = new RegExp(`^${character}${change}(?:\\u200D${character}${change})*$`, 'su');
/** Characters outside of the Basic Multilingual Plane. */
const astral = /[\u{10000}-\u{10FFFF}]/u;

lazyModule('tavrin.dialogs').factory(
  'TavrinUiEmojiService',
  inject([], () => ({ isEmoji: (text) => oneSymbol.test(text) && astral.test(text) })),
);
