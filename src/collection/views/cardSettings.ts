/*
 * Supplies two sections of the view settings: how many fields a card shows and where its image
 * goes. Both read the view's settings, fall back to a default from the attributes, follow later
 * changes of the view, and write the user's choice back with extendSettings. The number of fields
 * passes through toSliderValue on its way to the slider and through toSetting on its way back.
 * Since slider and view update each other, that section compares values before it writes and runs
 * the update from the view through a guard.
 */
import { throttle } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { CardImagePosition } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ViewModel } from '../../workspaces/contracts';

const ALL_FIELDS = 'MAX';

/** Returns the slider position for a stored setting, if a card can show `available` fields. */
export function toSliderValue(setting: unknown, available: number): number {
  // With 5 available fields, "MAX" gives 5, "3" gives 3 and 8 is cut to 5. A missing or unreadable
  // setting parses to NaN and also gives 5.
  const count = setting === ALL_FIELDS ? available : Number.parseInt(String(setting), 10);
  return Number.isNaN(count) ? available : Math.min(count, available);
}

/** The maximum is stored as "all", so that fields that are added later are shown too. */
export function toSetting(sliderValue: number, available: number): number | typeof ALL_FIELDS {
  // A position of 0 or NaN becomes 1, and 2.7 becomes 2. With a single available field, 1 is
  // already the maximum and is stored as "MAX".
  const count = Math.trunc(sliderValue) || 1;
  return count === available ? ALL_FIELDS : count;
}

/**
 * The translation keys and the icon class are built from the value: "left" gives
 * VIEW_SETTINGS.BADGE_IMAGE_POSITION.LEFT, the same key with _INFO, and tvi-image-left. A new
 * position therefore needs both translations and an icon under these names.
 */
const imagePositions = (['none', 'left', 'right', 'top'] satisfies CardImagePosition[]).map((value) => ({
  value,
  nameId: `VIEW_SETTINGS.BADGE_IMAGE_POSITION.${value.toUpperCase()}`,
  explanationId: `VIEW_SETTINGS.BADGE_IMAGE_POSITION.${value.toUpperCase()}_INFO`,
  iconClassNames: `tvi tvi-image-${value}`,
}));
type ImagePosition = (typeof imagePositions)[number];

/** Returns the positions in a comma-separated list, or all positions if it is empty. */
export function findImagePositions(names = ''): ImagePosition[] {
  // The result keeps the order of imagePositions, not that of the list: "top, left" gives left,
  // then top. Unknown names are ignored.
  const allowed = names.split(',').map((name) => name.trim());
  return names.trim() ? imagePositions.filter(({ value }) => allowed.includes(value)) : imagePositions;
}

module('tavrin.viewModi')
  /** A section of the view settings for the number of fields on a card, including the title. */
  .component('tavrinViewModusSettingsBadgeElements', {
    templateUrl: '/templates/viewModi/tavrin-view-modus-settings-badge-elements',
    controllerAs: 'badgeElementsController',
    controller: inject(
      ['$attrs', '$scope', 'EndlessLoopPrevention', 'SharedAppLogic', 'WorkspacesAndListsLiveCache', 'tavgularComponentBindings'],
      ($attrs, $scope, EndlessLoopPrevention, SharedAppLogic, { listsById$ }, tavgularComponentBindings) => {
        const bindings = tavgularComponentBindings<{
          view: ViewModel;
          numberOfValidBadgeElements: number | Observable<number>;
          default?: string;
        }>($scope, $attrs, { view: '*', numberOfValidBadgeElements: '*', default: '?@' });
        const { view } = bindings;
        // The attribute may hold a plain number or an observable; wrapping it lets the code below
        // read and follow both in the same way.
        const numberOfValidBadgeElements$ = ObservableValue<number>(bindings.numberOfValidBadgeElements);
        const maxNumberOfElementsInBadge$ = ObservableValue(0);

        function findSliderValue() {
          // An unset setting falls through to the default attribute, and without one to all
          // fields.
          const setting = view.getSettings().maxNumberOfElementsInBadge || bindings.default || ALL_FIELDS;
          return toSliderValue(setting, numberOfValidBadgeElements$.getValue());
        }
        const moveSlider = () => maxNumberOfElementsInBadge$.setValue(findSliderValue());
        // Runs on each change of the slider's value, including those made by moveSlider. While no
        // fields are available the slider stands at 0 for "MAX", which toSetting would turn into 1
        // and so overwrite the stored choice.
        function writeSetting(sliderValue: number) {
          const available = numberOfValidBadgeElements$.getValue();
          // Keep the stored setting until the view's fields have loaded, and when the slider was moved by the view itself instead
          // of the user.
          if (!available || sliderValue === findSliderValue()) return;
          view.extendSettings({ maxNumberOfElementsInBadge: toSetting(sliderValue, available) });
        }
        // The slider updates the view, and the view updates the slider.
        const guard = EndlessLoopPrevention({ key: 'viewSettingsAffectMaxNumberOfElementsAndViceVersa', max: 100, timeout: 10 });
        // At most one update runs per 100 ms, however often the view changes. The guard's result
        // is dropped because moveSlider returns nothing of use.
        const followView = throttle(() => void guard(moveSlider), 100);

        onScopeEnd($scope, maxNumberOfElementsInBadge$.onChange(writeSetting));
        onScopeEnd($scope, numberOfValidBadgeElements$.stream(moveSlider));
        onScopeEnd($scope, view.onChange(followView));
        // A throttled call may still be waiting when the scope ends; cancelling it keeps the
        // slider from being moved afterwards.
        onScopeEnd($scope, followView.cancel);

        expose($scope, {
          numberOfValidBadgeElements$,
          maxNumberOfElementsInBadge$,
          entryWords$: computed($scope, [listsById$], (lists) =>
            SharedAppLogic.getEntryInterpolateParamsForList(view.listId ? lists[view.listId] : null),
          ),
        });
      },
    ),
  })

  /** A row of the view settings for the position of the image on a card. */
  .component('tavrinViewModusSettingsBadgeImagePosition', {
    templateUrl: '/templates/viewModi/tavrin-view-modus-settings-badge-image-position',
    controllerAs: 'badgeImagePositionController',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $scope, $translate, tavgularComponentBindings, tavrinLazyLoad) => {
        const bindings = tavgularComponentBindings<{ view: ViewModel; options?: string; default?: string }>($scope, $attrs, {
          view: '*',
          options: '?@',
          default: '?@',
        });
        const { view } = bindings;
        const options = findImagePositions(bindings.options);

        // Runs show once for the initial value and again whenever the view changes, so the row
        // also follows changes made elsewhere.
        const selectedOption$ = $scope.setupObservableValue<ImagePosition>((observable) => {
          const show = () => {
            // The stored position wins over the default attribute, and "right" is the last resort.
            // If the result is not among the allowed options, the first of them is shown.
            const position = view.getSettings().badgeImagePosition || bindings.default?.trim() || 'right';
            observable.setValue(options.find(({ value }) => value === position) ?? options[0]);
          };
          show();
          return view.onChange(show);
        });

        expose($scope, {
          selectedOption$,
          // The dialog is made anew for each call, so it starts with the option that is selected
          // at that moment.
          getImagePositionDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              key: 'value',
              titleTranslateId: 'VIEW_SETTINGS.BADGE_IMAGE_POSITION.LABEL',
              options,
              initialOption: selectedOption$.getValue(),
              submitOnSelect: true,
              getTitleForOption: ({ nameId }: ImagePosition) => $translate.instant(nameId),
              getSubTitleForOption: ({ explanationId }: ImagePosition) => $translate.instant(explanationId),
              getIconClassNamesForOption: ({ iconClassNames }: ImagePosition) => iconClassNames,
            }),
          setImagePosition({ value }: ImagePosition) {
            // Compares with the stored setting, not with the option shown. Choosing "right" while
            // it is only the fallback therefore still stores it, and a repeated choice writes
            // nothing.
            if (value !== view.getSettings().badgeImagePosition) view.extendSettings({ badgeImagePosition: value });
          },
        });
      },
    ),
  });
