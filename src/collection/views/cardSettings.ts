import { throttle } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { CardImagePosition } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ViewModel } from '../../workspaces/contracts';

const ALL_FIELDS = 'MAX';

/** Where the slider stands for a stored setting, when a card can show `available` fields. */
export function toSliderValue(setting: unknown, available: number): number {
  const count = setting === ALL_FIELDS ? available : Number.parseInt(String(setting), 10);
  return Number.isNaN(count) ? available : Math.min(count, available);
}

/** The end of the slider is stored as "all", so that fields added later show too. */
export function toSetting(sliderValue: number, available: number): number | typeof ALL_FIELDS {
  const count = Math.trunc(sliderValue) || 1;
  return count === available ? ALL_FIELDS : count;
}

const imagePositions = (['none', 'left', 'right', 'top'] satisfies CardImagePosition[]).map((value) => ({
  value,
  nameId: `VIEW_SETTINGS.BADGE_IMAGE_POSITION.${value.toUpperCase()}`,
  explanationId: `VIEW_SETTINGS.BADGE_IMAGE_POSITION.${value.toUpperCase()}_INFO`,
  iconClassNames: `tvi tvi-image-${value}`,
}));
type ImagePosition = (typeof imagePositions)[number];

/** The positions that a comma-separated list names; all of them for an empty one. */
export function findImagePositions(names = ''): ImagePosition[] {
  const allowed = names.split(',').map((name) => name.trim());
  return names.trim() ? imagePositions.filter(({ value }) => allowed.includes(value)) : imagePositions;
}

module('tavrin.viewModi')
  /** A section of the view settings: how many fields a card shows, its title included. */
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
        const numberOfValidBadgeElements$ = ObservableValue<number>(bindings.numberOfValidBadgeElements);
        const maxNumberOfElementsInBadge$ = ObservableValue(0);

        function findSliderValue() {
          const setting = view.getSettings().maxNumberOfElementsInBadge || bindings.default || ALL_FIELDS;
          return toSliderValue(setting, numberOfValidBadgeElements$.getValue());
        }
        const moveSlider = () => maxNumberOfElementsInBadge$.setValue(findSliderValue());
        function writeSetting(sliderValue: number) {
          const available = numberOfValidBadgeElements$.getValue();
          // The view's fields have not loaded yet: that must not overwrite the user's setting.
          // And where the view itself has moved the slider, the user has chosen nothing.
          if (!available || sliderValue === findSliderValue()) return;
          view.extendSettings({ maxNumberOfElementsInBadge: toSetting(sliderValue, available) });
        }
        // The slider changes the view, and the view moves the slider.
        const guard = EndlessLoopPrevention({ key: 'viewSettingsAffectMaxNumberOfElementsAndViceVersa', max: 100, timeout: 10 });
        const followView = throttle(() => void guard(moveSlider), 100);

        onScopeEnd($scope, maxNumberOfElementsInBadge$.onChange(writeSetting));
        onScopeEnd($scope, numberOfValidBadgeElements$.stream(moveSlider));
        onScopeEnd($scope, view.onChange(followView));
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

  /** A row of the view settings, to be put into a section: where a card shows its image. */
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

        const selectedOption$ = $scope.setupObservableValue<ImagePosition>((observable) => {
          const show = () => {
            const position = view.getSettings().badgeImagePosition || bindings.default?.trim() || 'right';
            observable.setValue(options.find(({ value }) => value === position) ?? options[0]);
          };
          show();
          return view.onChange(show);
        });

        expose($scope, {
          selectedOption$,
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
            if (value !== view.getSettings().badgeImagePosition) view.extendSettings({ badgeImagePosition: value });
          },
        });
      },
    ),
  });
