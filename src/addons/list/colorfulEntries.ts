import type { Unsubscribe } from '../../binding/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ListElement } from '../../shared/records';
import { getDarkerColor, getTextColorOn } from '../../shared/utils/colors';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { TavrinColorfulEntriesService } from '../contracts';

/** Other members store these colours, so make sure that nothing else gets into the style sheet. */
const isColor = (text: string) => /^(#[\da-f]{6}|rgba?\([\d., ]+\))$/.test(text);

export function getColorRules({ elementData }: Pick<ListElement, 'elementData'>): string {
  return (elementData?.predefinedCategories ?? [])
    .flatMap(({ id, colorHex }) => {
      const [normal, active] = [0.075, 0.15].map((ratio) => getDarkerColor(colorHex ?? '', ratio));
      if (!Number.isInteger(id) || !isColor(normal)) return [];
      const [text, activeText] = [normal, active].map(getTextColorOn);
      const card = `.tavrin-badge.tavrin-badge--colorful--${id}`;
      const tail = `.tavrin-calendar-time-span-tail--colorful--${id}`;
      const hovered = '.tavrin-calendar-time-span--hovered';
      return [
        `${card}, ${tail} { color: ${text}; background: ${normal}; }`,
        `${card} a, ${tail} a { color: inherit; }`,
        `${card}.tavrin-badge-selected, ${hovered} ${card}, ${hovered} ${tail} { background: ${active}; color: ${activeText}; }`,
      ];
    })
    .join(' ');
}

module('tavrin.addons.list')
  .factory(
    'TavrinColorfulEntries',
    inject(['TavrinStore'], (TavrinStore) => ({ list }: { list: List }) => {
      let style: HTMLStyleElement | undefined;
      let watched: { stop: Unsubscribe } | undefined;

      function render(element: ListElement) {
        style?.remove();
        style = document.createElement('style');
        style.nonce = document.querySelector<HTMLMetaElement>('meta[property="csp-nonce"]')?.nonce ?? '';
        style.setAttribute('created-by', 'TavrinColorfulEntries');
        style.setAttribute('list-id', String(list.id));
        style.textContent = getColorRules(element);
        document.body.append(style);
      }

      function watch(uuid: string | undefined) {
        watched?.stop();
        watched = undefined;
        if (!uuid) return style?.remove();
        const element = TavrinStore.element({ listId: list.id, uuid });
        const current = { stop: element.subscribe(render) };
        watched = current;
        element.load().then(
          (loaded) => watched === current && loaded && render(loaded),
          // the field is gone, and no card needs its colours
          () => {},
        );
      }

      const follow = ({ settings }: List) => watch(settings?.colorfulEntries?.categoriesElementUuid);
      const unsubscribe = TavrinStore.list({ id: list.id }).subscribe(follow);
      follow(list);
      return () => {
        unsubscribe();
        watch(undefined);
      };
    }),
  )
  .factory(
    'TavrinColorfulEntriesService',
    inject(
      ['appConfig', 'TavrinColorfulEntries', 'TavrinStore'],
      (appConfig, TavrinColorfulEntries, TavrinStore): TavrinColorfulEntriesService => {
        const isSupported = appConfig.get('supportsListAddon.colorfulEntries');
        const shares = new Map<number, { requestCount: number; teardown: Unsubscribe }>();

        function releaseColorsForList({ id }: List) {
          const share = shares.get(id);
          if (!share || --share.requestCount > 0) return;
          share.teardown();
          shares.delete(id);
        }

        return {
          releaseColorsForList,
          requestColorsForList(list) {
            const share = shares.get(list.id) ?? { requestCount: 0, teardown: TavrinColorfulEntries({ list }) };
            share.requestCount++;
            shares.set(list.id, share);
            return () => releaseColorsForList(list);
          },
          getColorfulCategoryId({ list, listElements, listEntry }) {
            const uuid = isSupported && list.settings?.colorfulEntries?.categoriesElementUuid;
            const element = uuid && listElements.find((candidate) => candidate.uuid === uuid);
            if (!element || getElementCategoryName(element, TavrinStore.getEcMap()) !== 'Categories') return null;
            const first = getEntryValue(listEntry, element, 'categories')?.[0];
            return element.elementData?.predefinedCategories?.find(({ id }) => id === first)?.id ?? null;
          },
        };
      },
    ),
  );
