import type { ObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { userAddons } from '../../shared/constants/addons';
import { textTypes } from '../../shared/constants/texts';
import type { ListElement, User, ValuesByKey } from '../../shared/records';
import { entryTextPlace, entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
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
  // user input must not be compiled as a template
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
 * Edits the title in place, with the card's menu around it, and handles what is dropped or pasted onto the card. Created when a
 * card first needs it.
 */
export function makeTitleEdit({ $injector, scope, badgeIsInEditMode$ }: Options) {
  const { list$, listEntry$, listElements$, element, transclude } = scope;
  const $q = $injector.get('$q');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const TavrinStore = $injector.get('TavrinStore');
  const events = $injector.get('TavrinBadgeEvents');
  addInlineEdit($injector, scope);
  /** Whether the next edit starts without the menu. */
  let skipsMenu = false;
  let closeMenu: (() => void) | undefined;

  const findPrimaryElement = () => listElements$.getValue()?.find(({ isPrimary }) => isPrimary);
  const keyOfTitle = () => entryValueKey(findPrimaryElement()!, 'text');
  const title$ = computed(scope, [listEntry$, listElements$], (entry) => {
    const text = getEntryValue(entry, findPrimaryElement(), 'text') ?? '';
    // formatted titles are edited as plain text, otherwise their tags would become text
    const isFormatted = getEntryValue(entry, findPrimaryElement(), 'textType') === textTypes.HTML;
    return isFormatted ? toPlainText(text, textTypes.HTML) : text;
  });

  function isAllowed() {
    const [list, listElement, listEntry] = [list$.getValue(), findPrimaryElement(), listEntry$.getValue()];
    if (!listElement || !scope.mayEdit$.getValue() || listEntry.isErased || $injector.get('utils').isVirtualOccurrence(listEntry))
      return false;
    return Boolean($injector.get('appConfig').getInContext('tavrinUiBadge.isEntryValueEditable', { list, listElement, listEntry }));
  }

  const update = (values: Record<`${string}_${string}`, unknown>) => {
    const { uuid } = listEntry$.getValue();
    return TavrinStore.dispatch(TavrinStore.entry({ uuid, listId: list$.getValue().id }).update(values));
  };

  /** Resolves when the change has been published. Storing it can take much longer if the user has made many changes. */
  function whenShown(title: unknown) {
    const key = keyOfTitle();
    let end = () => {};
    const shown = $q<void>((resolve) => {
      end = listEntry$.onChange((entry) => entry[key] === title && resolve());
    });
    return { shown, end };
  }

  /** Lifts the card above the page, with its actions beside it. */
  function openMenu() {
    if (closeMenu) return;
    const tags = $injector.get('TavrinUserTagsService');
    const menuScope = Object.assign(scope.$new(), {
      list: list$.getValue(),
      listEntry: listEntry$.getValue(),
      badgeDomElement: element,
      userTags$: ObservableValue(scope.userTags),
      userTagsAddon$: ObservableValue($injector.get('TavrinAddonService').getUserAddon(userAddons.USER_TAGS.id)),
      transcludeAdditionalControls: (attach: angular.ICloneAttachFunction) =>
        transclude.isSlotFilled('additionalControls') && transclude(attach, undefined, 'additionalControls'),
    });
    const readTags = () => menuScope.userTags$.setValue(tags.getTagsForListEntry(listEntry$.getValue()));
    onScopeEnd(menuScope, tags.onTagsChanged(readTags), tags.onTagAssignmentsChanged(readTags));
    const menu = $injector.get('$compile')(
      `<tavrin-badge-edit-shadow list="list" list-entry="listEntry" badge-dom-element="badgeDomElement"
          transclude-additional-controls="transcludeAdditionalControls" user-tags="userTags$"
          user-tags-addon="userTagsAddon$"></tavrin-badge-edit-shadow>`,
      // insert it into the page before linking, since it measures itself
    )(menuScope, (clone) => void clone?.appendTo(document.body));
    menu[0].animate({ opacity: [0, 1] }, fadeMilliseconds);
    closeMenu = () => {
      closeMenu = undefined;
      // wait until the click that has ended the edit has reached its action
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
      // let the pointer select text
      element.removeClass('tavrin-undraggable-link');
    } else {
      element.addClass('tavrin-undraggable-link');
      closeMenu?.();
    }
    if (!listEntry$.getValue().id) element.find('.tavrin-badge-view-creation-in-progress-overlay').toggle(!isEdited);
    scope.$emit(events.editStatusChanged, isEdited, listEntry$.getValue(), list$.getValue(), element);
  }

  const findInlineEdit = (): InlineEditHandle | undefined => element.find('[tavrin-inline-edit]').data('tavrinInlineEditApi');

  /**
   * Titles are shown before the fields of their list are loaded. An edit waits for the fields, and is dropped if the user moves on.
   */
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
      // a rejected edit must not affect the next one
      skipsMenu = false;
    });

  const getDraftKey = () => entryTextPlace(listEntry$.getValue(), findPrimaryElement()!);
  const resumeDraft = () =>
    whenFieldsAreKnown(() => {
      const { shortId, uuid } = listEntry$.getValue();
      const { entryAllId } = $injector.get('TavrinUrlService').state$.getValue().params;
      // the details of the entry continue the edit
      if ([shortId, uuid].includes(String(entryAllId))) return;
      $injector.get('TextEditing').resume(getDraftKey(), title$.getValue(), () => inDigest(scope, start), true);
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
  // failed uploads are reported already, and users who may not create the field see that nothing happens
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
    // the card has been scrolled away, and shows another entry now
    if (listEntry$.getValue().uuid !== uuid) return;
    const [key, displayKey] = [entryValueKey(persons, 'persons'), entryValueKey(persons, 'persons_sort')] as const;
    const listEntry = listEntry$.getValue() as ValuesByKey;
    const ids: number[] = listEntry[key] ?? [];
    if (ids.includes(user.id)) return;
    const kept = persons.elementData?.multiple === false ? -1 : 0;
    const changed = { [key]: [...ids, user.id].slice(kept), [displayKey]: [...(listEntry[displayKey] ?? []), user].slice(kept) };
    // show the change immediately; the stored record follows
    listEntry$.setValue({ ...listEntry$.getValue(), ...changed });
    void update({ [key]: changed[key] });
  }

  onScopeEnd(scope, () => {
    // the user has left the page or scrolled the card far away while typing: save the text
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
    resumeDraft,
    setEditState,
    startInlineEdit,
    startWithoutMenu,
    uploadFilesForEntry,

    onInlineEditStart() {
      // on phones a tap opens the entry, but new entries (such as nodes of a mind map) can be named right away
      if ((isOnMobile && !skipsMenu) || !isAllowed()) return false;
      // Ctrl+Z opens the edit as it was
      const reopen = skipsMenu ? startWithoutMenu : undefined;
      setEditState(true);
      return { key: getDraftKey(), stored$: title$, isOneLine: true, reopen };
    },

    onInlineEditEnd(newText: string, oldText: string) {
      if (!badgeIsInEditMode$.getValue()) return undefined;
      setEditState(false);
      scope.$emit(events.titleEditModeChanged, false);
      if (newText === oldText) return undefined;
      const values = $injector.get('CollectionService').getListEntryUpdateOrCreateParams({
        text: newText,
        list: list$.getValue(),
        listElements: listElements$.getValue()!,
        listEntry: listEntry$.getValue(),
      }) as ValuesByKey;
      const isFormatted = listEntry$.getValue()[`${keyOfTitle()}Type`] === textTypes.HTML;
      const title = isFormatted ? escapeMarkup(values[keyOfTitle()]!) : values[keyOfTitle()];
      const { shown, end } = whenShown(title);
      return $q.race([update({ ...values, [keyOfTitle()]: title }), shown]).finally(end);
    },
  };
}
