import { eventKeyCodes } from '../../binding/values';
import type { KeyVariant, Shortcut } from '../contracts';

type Modifiers =
  '' | 'Mod+' | 'Ctrl+' | 'Cmd+' | 'Alt+' | 'Shift+' | 'Mod+Alt+' | 'Mod+Shift+' | 'Cmd+Alt+' | 'Cmd+Shift+' | 'Ctrl+Shift+' | 'Alt+Shift+';

/**
 * How the table writes a key combination: "Mod+Shift+UpArrow". *Mod* is Cmd on a Mac and Ctrl elsewhere. What holds only
 * on one side is preceded by it: "mac: Cmd+Alt+UpArrow". Quoted characters are compared as text: 'Mod+"+"'.
 */
export type Combination = `${'' | 'mac: ' | 'other: '}${Modifiers}${keyof typeof eventKeyCodes | '"+"' | '"-"'}`;

export type Parameters = Omit<KeyVariant, 'keyCode' | 'key' | 'ctrl' | 'meta' | 'alt' | 'shift' | 'platform'>;

const flags: Record<string, KeyVariant> = { Ctrl: { ctrl: true }, Cmd: { meta: true }, Alt: { alt: true }, Shift: { shift: true } };

function toVariants(combination: string, parameters: Parameters): KeyVariant[] {
  const [, side, keys] = combination.match(/^(?:(mac|other): )?(.+)$/)!;
  if (!side && keys!.startsWith('Mod+')) {
    const rest = keys!.slice('Mod+'.length);
    return [...toVariants(`other: Ctrl+${rest}`, parameters), ...toVariants(`mac: Cmd+${rest}`, parameters)];
  }
  const [, modifiers, character, name] = keys!.match(/^((?:\w+\+)*)(?:"(.)"|(\w+))$/)!;
  return [
    {
      ...(character ? { key: character } : { keyCode: eventKeyCodes[name as keyof typeof eventKeyCodes] }),
      ...Object.assign({}, ...modifiers!.split('+').map((modifier) => flags[modifier])),
      ...(side && { platform: { mac: side === 'mac' } }),
      ...parameters,
    },
  ];
}

/** The combinations that trigger an action, each with what it tells the screen beside what all of them tell. */
export const shortcut = (
  action: string,
  descriptionTranslationId: string,
  combinations: { readonly [Keys in Combination]?: Parameters },
  forAll: Parameters = {},
): Shortcut => ({
  action,
  descriptionTranslationId,
  variants: Object.entries(combinations).flatMap(([keys, parameters]) => toVariants(keys, { ...forAll, ...parameters })),
});
