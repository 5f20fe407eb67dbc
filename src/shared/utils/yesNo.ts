/** How the supported languages write a checked and an unchecked box: "yes", "true" and "checked", and the words of our own exports. */
const words = {
  yes: `1 x y s on ✓ ✔ ☑ ✅ [x] yes true checked ticked
    ja j wahr abgehakt angehakt
    sí si verdadero marcado
    oui o vrai coché
    sì vero spuntato
    sim verdadeiro
    да истина отмечено
    はい チェックあり
    예 네 체크됨
    是 已勾选`,
  no: `0 - n off ☐ ✗ ✘ ❌ no false unchecked
    nein falsch
    falso
    non faux
    não nao
    нет ложь
    いいえ チェックなし
    아니요 아니오
    否 未勾选`,
};
const phrases = [
  '[ ]',
  'not ticked',
  'not checked',
  'nicht abgehakt',
  'nicht angehakt',
  'sin marcar',
  'non coché',
  'non spuntato',
  'não marcado',
  'не отмечено',
  '체크 안 됨',
];

const split = (text: string) => text.split(/\s+/);
const answers = new Map<string, boolean>([
  ...split(words.yes).map((word) => [word, true] as const),
  ...[...split(words.no), ...phrases].map((word) => [word, false] as const),
]);

/** Reads a text such as "Ja" or "unchecked". Returns undefined for any other text. */
export const readYesNo = (text: string): boolean | undefined => answers.get(text.trim().normalize('NFC').toLowerCase());
