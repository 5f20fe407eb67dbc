import { isNil } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import type { DateEditResult } from '../../controls/contracts';
import { lazyModule } from '../../framework/modules';
import { getUniversalMoment } from '../../shared/utils/dates/universalMoment';
import { readNumberInput, toNumberInput } from '../../shared/utils/numbers';
import { controlController } from '../frame/connectControl';
import { clampToBounds, toNumber } from './rules';

lazyModule('tavrin.forms')
  .component('tavrinFormViewNumberInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/number-input',
    controller: controlController(({ scope, control, element, read, write }, $injector) => {
      const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();
      const { instant } = $injector.get('$translate');
      const isSlider = control.uiType === 'range';
      const given = toNumber(read('number'));
      const initial = given === null ? null : clampToBounds(control, given);
      if (initial !== null && initial !== read('number')) write({ number: initial });
      const toInput = (number: number | null) => (isSlider ? number : toNumberInput(number, decimalFormat));
      const input$ = ObservableValue<number | string | null>(toInput(initial));
      const parse = (input: number | string | null) => (typeof input === 'string' ? readNumberInput(input, decimalFormat) : input);
      const isInteger = element.elementData.format?.name === 'integer';

      onScopeEnd(
        scope,
        input$.onChange((input) => {
          const typed = parse(input) ?? null;
          const number = isInteger && typed !== null ? Math.floor(typed) : typed;
          write({ number });
          // wait until the input has processed the current change
          if (number !== typed) scope.$evalAsync(() => input$.setValue(toInput(number)));
        }),
      );

      const errorMessage$ = computed(scope, [input$], (input) => {
        const number = parse(input);
        if (number === undefined) return instant('FORMS.NOT_A_NUMBER');
        if (number === null) return null;
        if (!isNil(control.min) && number < control.min)
          return labelled(instant('AGGREGATION_MODI.MIN'), toNumberInput(control.min, decimalFormat));
        if (!isNil(control.max) && number > control.max)
          return labelled(instant('AGGREGATION_MODI.MAX'), toNumberInput(control.max, decimalFormat));
        return null;
      });
      expose(scope, { input$, isSlider, errorMessage$ });
    }),
  })

  .component('tavrinFormViewDateInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/date-input',
    controller: controlController(({ scope, control, element, resultEntry$, read, readText, writeValues, demand }, $injector) => {
      const DateControlService = $injector.get('DateControlService');
      const DateEditDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'DateEditDialog');
      const makeDate = getUniversalMoment($injector.get('AuthenticationService').currentUser$.getValue()?.timezone);

      function readDate(part: 'date' | 'endDate') {
        const date = readText(part) ? makeDate(readText(part)) : null;
        return date?.isValid() ? date : null;
      }
      const readValue = () => ({
        date: readDate('date'),
        endDate: readDate('endDate'),
        duration: (readText('duration') || null) as DateEditResult['duration'],
        hasTime: [readDate('date') ? null : element.businessData?.hasTime, read('hasTime')].find((value) => typeof value === 'boolean'),
      });
      const text$ = computed(scope, [resultEntry$], () => {
        const { date, ...rest } = readValue();
        return date && DateControlService.getDisplayString({ startDate: date, ...rest });
      });

      expose(scope, {
        text$,
        errorMessage$: computed(scope, [text$], demand),
        getDateDialog: () =>
          DateEditDialog({
            ...readValue(),
            title: element.name || control.type,
            showHasTime: Boolean(control.showHasTime),
            showEndDate: Boolean(control.showEndDate),
            showDuration: Boolean(control.showDuration),
            showReminder: false,
          }),
        setDate: (result: DateEditResult) =>
          writeValues(DateControlService.convertDateEditDialogResultToEntryUpdates({ result, listElementUUID: element.uuid })),
      });
    }),
  });
