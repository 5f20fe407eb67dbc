/*
 * Registers a factory whose result opens the help dialog. When the dialog opens, its controller
 * translates the table from the shortcut service once; after that, typing filters this prepared
 * list. The query flows from `filterValue$` into the highlighted words and the filtered scopes,
 * from which the visible sections and the "nothing found" state are computed.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterScopes, getTypedWords } from './findShortcuts';

/** The keyboard help: every shortcut of the client, by screen. */
lazyModule('tavrin.dialogs').factory(
  'ShortcutsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('USER_NAVIGATION_DROPDOWN.HELP.SHORTCUTS'),
        isForm: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-shortcuts-dialog',
        controller: inject(
          ['$dialog', '$scope', '$timeout', 'ShortcutService'],
          ($dialog, $scope, $timeout, { getReadableKeysFromVariant, shortcutsByView }) => {
            // Unlisted rows are dropped here, before filtering, so a search cannot bring them up
            // either.
            const scopes = Object.entries(shortcutsByView).map(([key, { descriptionTranslationId, shortcuts }]) => ({
              key,
              description: $translate.instant(descriptionTranslationId),
              shortcuts: shortcuts
                .filter(({ isUnlisted }) => !isUnlisted)
                .map(({ descriptionTranslationId: id, variants }) => ({
                  description: $translate.instant(id),
                  keys: variants.map(getReadableKeysFromVariant),
                })),
            }));

            const filterValue$ = ObservableValue<string>('');
            const filteredShortcutsByView$ = ObservableValue(scopes);
            const queryArray$ = ObservableValue<readonly string[]>([]);
            const closedSections$ = ObservableValue<readonly string[]>([]);
            onScopeEnd(
              $scope,
              filterValue$.onChange((query) => {
                queryArray$.setValue(getTypedWords(query));
                filteredShortcutsByView$.setValue(filterScopes(scopes, query));
                // Waits until the shorter or longer list has been rendered; `false` spares a
                // further digest.
                $timeout(() => $dialog.updateScrollbar(), 0, false);
              }),
            );

            expose($scope, {
              filterValue$,
              queryArray$,
              closedSections$,
              filteredShortcutsByView$: computed($scope, [filteredShortcutsByView$], (shown) =>
                shown.filter(({ shortcuts }) => shortcuts.length > 0),
              ),
              searchEmpty$: computed($scope, [filteredShortcutsByView$], (shown) => shown.every(({ shortcuts }) => shortcuts.length === 0)),
              toggleSection(key: string) {
                // Sections are remembered by key and independently of the filter, so a collapsed
                // one stays collapsed while typing. The value is replaced by a new array, never
                // changed in place: toggling 'a' in ['a', 'b'] sets ['b'], and toggling it again
                // ['b', 'a'].
                const closed = closedSections$.getValue();
                closedSections$.setValue(closed.includes(key) ? closed.filter((other) => other !== key) : [...closed, key]);
              },
            });
          },
        ),
      }),
  ),
);
