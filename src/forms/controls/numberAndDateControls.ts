import { isNil } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import type { DateEditResult } from '../../controls/contracts';
import { lazyModule } from '../../framework/modules';
import { getUniversalMoment } from '../../shared/utils/dates/universalMoment';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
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
      const isInteger = element.elementData.format?.name === 'integer';
      function parse(input: number | string | null) {
        if (typeof input !== 'string') return input;
        const number = readNumberInput(input, decimalFormat, isInteger ? {} : element);
        return isInteger && number ? Math.floor(number) : number;
      }

      onScopeEnd(
        scope,
        input$.onChange((input) => write({ number: parse(input) ?? null })),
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
      expose(scope, {
        input$,
        isSlider,
        errorMessage$,
        /** Shows the whole number only now, because "1.2" can be the beginning of "1.234". */
        onLeft() {
          const number = parse(input$.getValue());
          if (isInteger && typeof number === 'number') input$.setValue(toInput(number));
        },
      });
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
