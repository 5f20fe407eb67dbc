import type { ObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import { userAddons } from '../../shared/constants/addons';
import { textTypes } from '../../shared/constants/texts';
import type { ListElement, User } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { escapeMarkup } from '../../shared/utils/html';
import { toPlainText } from '../../shared/utils/plainText';
import type { InlineEditHandle } from '../../ui/contracts';
import type { CardScope } from './cardScope';

const fadeMilliseconds = 300;
const inlineEditAttributes = {
  'tavrin-inline-edit': 'none',
  'on-edit-start': 'getTitleEdit().onInlineEditStart()',
  'on-edit-end': 'getTitleEdit().onInlineEditEnd(newValue, oldValue)',
};

function addInlineEdit($injector: Injector, scope: CardScope) {
  const heading = scope.element.find('.tavrin-badge-heading').first();
  // what people wrote must not be compiled as a template
  const title = heading.contents().detach();
  $injector.get('$compile')(heading.attr(inlineEditAttributes))(scope);
  heading.append(title);
}

export type TitleEdit = ReturnType<typeof makeTitleEdit>;

interface Options {
  $injector: Injector;
  scope: CardScope;
  badgeIsInEditMode$: Observable<boolean>;
}

/**
 * Editing the title where it stands, with the card's menu around it; and what is dropped or pasted onto the card meanwhile. Made
 * when a card first needs it.
 */
export function makeTitleEdit({ $injector, scope, badgeIsInEditMode$ }: Options) {
  const { list$, listEntry$, listElements$, element, transclude } = scope;
  const $q = $injector.get('$q');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const TavrinStore = $injector.get('TavrinStore');
  const events = $injector.get('TavrinBadgeEvents');
  addInlineEdit($injector, scope);
  /** The next edit starts without the menu. */
  let skipsMenu = false;
  let closeMenu: (() => void) | undefined;

  const findPrimaryElement = () => listElements$.getValue()?.find(({ isPrimary }) => isPrimary);
  const keyOfTitle = () => entryValueKey(findPrimaryElement()!, 'text');

  function isAllowed() {
    const [list, listElement, listEntry] = [list$.getValue(), findPrimaryElement(), listEntry$.getValue()];
    if (!listElement || !scope.mayEdit$.getValue() || $injector.get('utils').isVirtualOccurrence(listEntry)) return false;
    return Boolean($injector.get('appConfig').getInContext('tavrinUiBadge.isEntryValueEditable', { list, listElement, listEntry }));
  }

  const update = (values: Record<`${string}_${string}`, unknown>) => {
    const { uuid } = listEntry$.getValue();
    return TavrinStore.dispatch(TavrinStore.entry({ uuid, listId: list$.getValue().id }).update(values));
  };

  /** Pages hear of a change before it is stored, which takes longer the more the user has just done. */
  function whenShown(title: unknown) {
    const key = keyOfTitle();
    let end = () => {};
    const shown = $q<void>((resolve) => {
      end = listEntry$.onChange((entry) => (entry as Record<string, any>)[key] === title && resolve());
    });
    return { shown, end };
  }

  /** The card rises over the page, with its actions beside it. */
  function openMenu() {
    if (closeMenu) return;
    const tags = $injector.get('TavrinUserTagsService');
    const menuScope: angular.IScope = Object.assign(scope.$new(), {
      list: list$.getValue(),
      listEntry: listEntry$.getValue(),
      badgeDomElement: element,
      userTags$: ObservableValue(scope.userTags),
      userTagsAddon$: ObservableValue($injector.get('TavrinAddonService').getUserAddon(userAddons.USER_TAGS.id)),
      transcludeAdditionalControls: (attach: angular.ICloneAttachFunction) =>
        (transclude as any).isSlotFilled('additionalControls') && transclude(attach, undefined as any, 'additionalControls'),
    });
    const readTags = () => (menuScope as any).userTags$.setValue(tags.getTagsForListEntry(listEntry$.getValue()));
    onScopeEnd(menuScope, tags.onTagsChanged(readTags), tags.onTagAssignmentsChanged(readTags));
    const menu = $injector.get('$compile')(
      `<tavrin-badge-edit-shadow list="list" list-entry="listEntry" badge-dom-element="badgeDomElement"
          transclude-additional-controls="transcludeAdditionalControls" user-tags="userTags$"
          user-tags-addon="userTagsAddon$"></tavrin-badge-edit-shadow>`,
      // in the page before it is linked: it measures itself
    )(menuScope, (clone) => void clone?.appendTo(document.body));
    menu[0].animate({ opacity: [0, 1] }, fadeMilliseconds);
    closeMenu = () => {
      closeMenu = undefined;
      // after the click that has ended the edit has reached its action
      setTimeout(() => {
        menuScope.$destroy();
        menu.css({ pointerEvents: 'none', opacity: 0 });
        menu[0].animate({ opacity: [1, 0] }, fadeMilliseconds).onfinish = () => menu.remove();
      });
    };
  }

  function setEditState(isEdited: unknown) {
    if (typeof isEdited !== 'boolean') {
      console.warn(`setEditState expected a boolean to be passed but got ${typeof isEdited}`);
      return;
    }
    if (isEdited === badgeIsInEditMode$.getValue()) return;
    badgeIsInEditMode$.setValue(isEdited);

    if (isEdited) {
      if (skipsMenu) skipsMenu = false;
      else {
        setTimeout(() => {
          if (badgeIsInEditMode$.getValue()) inDigest(scope, openMenu);
        });
      }
      // the pointer selects text now
      element.removeClass('tavrin-undraggable-link');
    } else {
      element.addClass('tavrin-undraggable-link');
      closeMenu?.();
    }
    if (!listEntry$.getValue().id) element.find('.tavrin-badge-view-creation-in-progress-overlay').toggle(!isEdited);
    scope.$emit(events.editStatusChanged, isEdited, listEntry$.getValue(), list$.getValue(), element);
  }

  const findInlineEdit = (): InlineEditHandle | undefined => element.find('[tavrin-inline-edit]').data('tavrinInlineEditApi');

  /** Titles show before the fields of their list have arrived: an edit begins with these, unless the user goes on with something else. */
  function whenFieldsAreKnown(start: () => void) {
    if (listElements$.getValue()) return start();
    const { uuid } = listEntry$.getValue();
    const end = listElements$.onChange(() => {
      end();
      if (listEntry$.getValue().uuid === uuid) scope.$applyAsync(start);
    });
    for (const type of ['pointerdown', 'keydown']) addEventListener(type, end, { once: true, capture: true });
  }

  function start() {
    findInlineEdit()?.start();
    scope.$emit(events.titleEditModeChanged, true);
  }

  const startInlineEdit = () => whenFieldsAreKnown(start);

  const startWithoutMenu = () =>
    whenFieldsAreKnown(() => {
      skipsMenu = true;
      start();
      // a refused edit leaves nothing behind for the next one
      skipsMenu = false;
    });

  async function getOrCreateElement(kind: 'getOrCreateFileElementForList' | 'getOrCreatePersonElementForList'): Promise<ListElement> {
    const elementcategories = Object.values(TavrinStore.getEcMap());
    return $injector.get('ListElementGenerator')[kind]({ list: list$.getValue(), elementcategories });
  }

  async function uploadFilesForEntry(files: readonly File[]) {
    const { uuid: elementUUID } = await getOrCreateElement('getOrCreateFileElementForList');
    return $injector.get('TavrinFileUploadService').uploadFilesForEntry({
      listId: list$.getValue().id,
      elementUUID,
      entryUUID: listEntry$.getValue().uuid,
      files,
    });
  }
  // uploads tell of their failures, a user without the right to create the field sees that nothing comes
  const attachPasted = (files: readonly File[]) => void uploadFilesForEntry(files).catch((error) => console.info(error));

  async function assignUser(user: User) {
    if (!scope.mayEdit$.getValue()) return;
    const { uuid } = listEntry$.getValue();
    let persons: ListElement;
    try {
      persons = await getOrCreateElement('getOrCreatePersonElementForList');
    } catch {
      return; // the user may not create fields
    }
    // scrolled away meanwhile, the card shows another entry
    if (listEntry$.getValue().uuid !== uuid) return;
    const [key, displayKey] = [entryValueKey(persons, 'persons'), entryValueKey(persons, 'persons_sort')] as const;
    const listEntry: Record<string, any> = listEntry$.getValue();
    const ids: number[] = listEntry[key] ?? [];
    if (ids.includes(user.id)) return;
    const kept = persons.elementData?.multiple === false ? -1 : 0;
    const changed = { [key]: [...ids, user.id].slice(kept), [displayKey]: [...(listEntry[displayKey] ?? []), user].slice(kept) };
    // shown at once; the store's own record follows
    listEntry$.setValue({ ...listEntry$.getValue(), ...changed });
    update({ [key]: changed[key] });
  }

  onScopeEnd(scope, () => {
    // the page is left, or the card scrolled far away, in the middle of a word: what was written counts
    if (badgeIsInEditMode$.getValue()) findInlineEdit()?.end();
    setEditState(false);
  });

  let endPasting: (() => void) | undefined;
  const followPasting = (isEdited: boolean) => {
    endPasting?.();
    endPasting = isEdited ? $injector.get('TavrinFileService').onFilesPasted(attachPasted) : undefined;
  };
  onScopeEnd(scope, badgeIsInEditMode$.onChange(followPasting), () => endPasting?.());

  return {
    assignUser,
    isAllowed,
    setEditState,
    startInlineEdit,
    startWithoutMenu,
    uploadFilesForEntry,

    onInlineEditStart() {
      // a finger opens the entry; a new one, such as a node of a mind map, is named at once
      if ((isOnMobile && !skipsMenu) || !isAllowed()) return false;
      setEditState(true);
      const { [keyOfTitle()]: text, [`${keyOfTitle()}Type`]: textType } = listEntry$.getValue() as Record<string, any>;
      // a formatted title is edited as it is read, or its tags would become words
      return { value: textType === textTypes.HTML ? toPlainText(text ?? '', textType) : (text ?? '') };
    },

    onInlineEditEnd(newText: string, oldText: string) {
      if (!badgeIsInEditMode$.getValue()) return undefined;
      setEditState(false);
      scope.$emit(events.titleEditModeChanged, false);
      if (newText === oldText) return undefined;
      const values: Record<string, any> = $injector.get('CollectionService').getListEntryUpdateOrCreateParams({
        text: newText,
        list: list$.getValue(),
        listElements: listElements$.getValue()!,
        listEntry: listEntry$.getValue(),
      });
      const isFormatted = (listEntry$.getValue() as Record<string, any>)[`${keyOfTitle()}Type`] === textTypes.HTML;
      const title = isFormatted ? escapeMarkup(values[keyOfTitle()]) : values[keyOfTitle()];
      const { shown, end } = whenShown(title);
      return $q.race([update({ ...values, [keyOfTitle()]: title }), shown]).finally(end);
    },
  };
}
