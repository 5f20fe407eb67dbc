import '/templates/viewModi/timeAxis/time-axis.css';
import { upperFirst } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { formatMonthAndYear } from '../../shared/utils/dates/dates';
import { fromDay, type Unit, units } from './days';
import { type EndlessAxis, MAX_ZOOM, MIN_ZOOM } from './endlessAxis';

const unitIcons: Record<Unit, string> = { day: 'day', week: 'week', month: 'month', quarter: 'calendar', year: 'calendar' };

/** Shows the visible month, "Today", the scale and the zoom. The commands of the view are in between. */
lazyModule('tavrin.viewModi.timeAxis').component('tavrinTimeAxisToolbar', {
  templateUrl: '/templates/viewModi/timeAxis/toolbar',
  transclude: true,
  controller: inject(
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinIsOnMobilePhone', 'tavrinLazyLoad'],
    ($attrs, $scope, $translate, tavgularComponentBindings, isOnMobilePhone, tavrinLazyLoad) => {
      const { timeline } = tavgularComponentBindings<{ timeline: EndlessAxis }>($scope, $attrs, { timeline: '*' });
      const unitWrappers = units.map((unit) => ({
        unit,
        name: upperFirst($translate.instant(`DATE_AND_TIME.DURATION_UNITS.${unit.toUpperCase()}S`)),
        iconClassNames: `tvi tvi-${unitIcons[unit]}`,
      }));
      const unitWrapper$ = computed($scope, [timeline.unit$], (unit) => unitWrappers[units.indexOf(unit)]);

      expose($scope, {
        isOnMobilePhone,
        title$: computed(
          $scope,
          [timeline.visibleDays$, timeline.unit$],
          ({ start, end }, unit) => {
            const middle = fromDay((start + end) / 2);
            return unit === 'quarter' || unit === 'year' ? middle.format('YYYY') : formatMonthAndYear(middle);
          },
          { distinctUntilChanged: true },
        ),
        showToday: timeline.showToday,
        zoom$: timeline.zoom$,
        minZoom: MIN_ZOOM,
        maxZoom: MAX_ZOOM,
        zoomBy: (step: number) => timeline.zoom$.setValue(Math.round((timeline.zoom$.getValue() + step) * 100) / 100),
        unitWrapper$,
        setUnit: (wrapper?: { unit: Unit } | null) => wrapper && timeline.unit$.setValue(wrapper.unit),
        getUnitSelectionDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )({
            key: 'unit',
            displayKey: 'name',
            titleTranslateId: 'SCALE',
            options: unitWrappers,
            initialOption: unitWrapper$.getValue(),
            getIconClassNamesForOption: (wrapper) => (wrapper as (typeof unitWrappers)[number]).iconClassNames,
          }),
      });
    },
  ),
});
