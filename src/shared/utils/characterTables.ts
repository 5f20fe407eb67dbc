// These tables are fixed on purpose. The character data of the runtime changes with each Unicode version, which would change existing links
// and user names.

/** Letters that Unicode does not decompose, by their plain letters. */
const withoutDecomposition = {
  A: 'ȺⱯ',
  AA: 'Ꜳ',
  AE: 'ÆǢǼ',
  AO: 'Ꜵ',
  AU: 'Ꜷ',
  AV: 'ꜸꜺ',
  AY: 'Ꜽ',
  B: 'ƁƂɃ',
  C: 'ƇȻꜾ',
  D: 'ĐƉƊƋꝹ',
  E: 'ƎƐ',
  F: 'ƑꝻ',
  G: 'ƓǤꝽꝾꞠ',
  H: 'ĦⱧⱵꞍ',
  I: 'Ɨ',
  J: 'Ɉ',
  K: 'ƘⱩꝀꝂꝄꞢ',
  L: 'ĿŁȽⱠⱢꝆꝈꞀ',
  M: 'ƜⱮ',
  N: 'ƝȠꞐꞤ',
  O: 'ØƆƟǾꝊꝌ',
  OI: 'Ƣ',
  OO: 'Ꝏ',
  OU: 'Ȣ',
  P: 'ƤⱣꝐꝒꝔ',
  Q: 'ɊꝖꝘ',
  R: 'ɌⱤꝚꞂꞦ',
  S: 'ẞⱾꞄꞨ',
  T: 'ŦƬƮȾꞆ',
  TZ: 'Ꜩ',
  U: 'Ʉ',
  V: 'ƲɅꝞ',
  VY: 'Ꝡ',
  W: 'Ⱳ',
  Y: 'ƳɎỾ',
  Z: 'ƵȤⱫⱿꝢ',
  a: 'ɐẚⱥ',
  aa: 'ꜳ',
  ae: 'æǣǽ',
  ao: 'ꜵ',
  au: 'ꜷ',
  av: 'ꜹꜻ',
  ay: 'ꜽ',
  b: 'ƀƃɓ',
  c: 'ƈȼↄꜿ',
  d: 'đƌɖɗꝺ',
  e: 'ǝɇɛ',
  f: 'ƒꝼ',
  g: 'ǥɠᵹꝿꞡ',
  h: 'ħɥⱨⱶ',
  hv: 'ƕ',
  i: 'ıɨ',
  j: 'ɉ',
  k: 'ƙⱪꝁꝃꝅꞣ',
  l: 'ŀłſƚɫⱡꝇꝉꞁ',
  m: 'ɯɱ',
  n: 'ŉƞɲꞑꞥ',
  o: 'øǿɔɵꝋꝍ',
  oi: 'ƣ',
  oo: 'ꝏ',
  ou: 'ȣ',
  p: 'ƥᵽꝑꝓꝕ',
  q: 'ɋꝗꝙ',
  r: 'ɍɽꝛꞃꞧ',
  s: 'ßȿꞅꞩ',
  t: 'ŧƭʈⱦꞇ',
  tz: 'ꜩ',
  u: 'ʉ',
  v: 'ʋʌꝟ',
  vy: 'ꝡ',
  w: 'ⱳ',
  y: 'ƴɏỿ',
  z: 'ƶȥɀⱬꝣ',
};

/** Unicode blocks with Latin letters: plain, accented, circled and full width. */
const latinBlocks = [
  [0x41, 0x5a],
  [0x61, 0x7a],
  [0xc0, 0x24f],
  [0x1e00, 0x1eff],
  [0x24b6, 0x24e9],
  [0xff21, 0xff5a],
];
/** These can be decomposed, but stay unchanged. The long s is already in the table above. */
const exceptions = new Set(['\u0132', '\u0133', '\u017f']);

function makeAsciiTable(): Map<string, string> {
  const table = new Map<string, string>();
  for (const [first, last] of latinBlocks) {
    for (let code = first; code <= last; code++) {
      const character = String.fromCharCode(code);
      const letters = character.normalize('NFKD').replace(/\p{M}/gu, '');
      if (/^[a-z]+$/i.test(letters) && !exceptions.has(character)) table.set(character, letters);
    }
  }
  for (const [letters, characters] of Object.entries(withoutDecomposition)) {
    for (const character of characters) table.set(character, letters);
  }
  return table;
}

let asciiTable: Map<string, string> | undefined;
/** Maps accented letters to one or two plain letters. */
export const getAsciiTable = () => (asciiTable ??= makeAsciiTable());

/** The lower-case letters of Unicode 11 below U+10000. "a-b" is a range, and "a:b" contains every second letter. */
const lowerCaseRanges =
  '61-7a b5 df-f6 f8-ff 101:137 138:148 149:177 17a:17e 17f-180 183:185 188 18c-18d 192 195 199-19b 19e 1a1:1a5 1a8:1aa ' +
  '1ab:1ad 1b0 1b4:1b6 1b9-1ba 1bd-1bf 1c6 1c9 1cc:1dc 1dd:1ef 1f0 1f3:1f5 1f9:233 234-239 23c 23f-240 242 247:24f ' +
  '250-293 295-2af 371:373 377 37b-37d 390 3ac-3ce 3d0-3d1 3d5-3d7 3d9:3ef 3f0-3f3 3f5 3f8 3fb-3fc 430-45f 461:481 ' +
  '48b:4bf 4c2:4ce 4cf:52f 560-588 10d0-10fa 10fd-10ff 13f8-13fd 1c80-1c88 1d00-1d2b 1d6b-1d77 1d79-1d9a 1e01:1e95 ' +
  '1e96-1e9d 1e9f:1eff 1f00-1f07 1f10-1f15 1f20-1f27 1f30-1f37 1f40-1f45 1f50-1f57 1f60-1f67 1f70-1f7d 1f80-1f87 ' +
  '1f90-1f97 1fa0-1fa7 1fb0-1fb4 1fb6-1fb7 1fbe 1fc2-1fc4 1fc6-1fc7 1fd0-1fd3 1fd6-1fd7 1fe0-1fe7 1ff2-1ff4 1ff6-1ff7 ' +
  '210a 210e-210f 2113 212f 2134 2139 213c-213d 2146-2149 214e 2184 2c30-2c5e 2c61 2c65-2c66 2c68:2c6c 2c71:2c73 ' +
  '2c74:2c76 2c77-2c7b 2c81:2ce3 2ce4 2cec:2cee 2cf3 2d00-2d25 2d27 2d2d a641:a66d a681:a69b a723:a72f a730-a731 ' +
  'a733:a771 a772-a778 a77a:a77c a77f:a787 a78c:a78e a791:a793 a794-a795 a797:a7a9 a7af a7b5:a7b9 a7fa ab30-ab5a ' +
  'ab60-ab65 ab70-abbf fb00-fb06 fb13-fb17 ff41-ff5a';

function makeLowerCaseLetters(): string {
  let letters = '';
  for (const range of lowerCaseRanges.split(' ')) {
    const [first, last = first] = range.split(/[-:]/).map((code) => Number.parseInt(code, 16));
    for (let code = first; code <= last; code += range.includes(':') ? 2 : 1) letters += String.fromCharCode(code);
  }
  return letters;
}

let lowerCaseLetters: Set<string> | undefined;
export const getLowerCaseLetters = () => (lowerCaseLetters ??= new Set(makeLowerCaseLetters()));
