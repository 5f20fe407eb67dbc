import { eventKeyCodes } from '../../binding/values';
import type { TextId } from '../../shared/textIds';
import type { KeyVariant, Shortcut } from '../contracts';

type Modifiers =
  '' | 'Mod+' | 'Ctrl+' | 'Cmd+' | 'Alt+' | 'Shift+' | 'Mod+Alt+' | 'Mod+Shift+' | 'Cmd+Alt+' | 'Cmd+Shift+' | 'Ctrl+Shift+' | 'Alt+Shift+';

/**
 * A key combination in the table, for example "Mod+Shift+UpArrow". *Mod* is Cmd on a Mac, and Ctrl on other systems. Combinations for
 * one system start with its name: "mac: Cmd+Alt+UpArrow". Quoted characters are compared with the typed character: 'Mod+"+"'.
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

/** Returns the combinations for an action, each with its additional properties for the screen. */
export const shortcut = (
  action: string,
  descriptionTranslationId: TextId,
  combinations: { readonly [Keys in Combination]?: Parameters },
  forAll: Parameters = {},
): Shortcut => ({
  action,
  descriptionTranslationId,
  variants: Object.entries(combinations).flatMap(([keys, parameters]) => toVariants(keys, { ...forAll, ...parameters })),
});
