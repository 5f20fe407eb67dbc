/*
 * Provides the choices for the date type of a filter term, each with a translated name, the
 * matching dateTimeFilterModi value and a group. The table keeps only keys; names and values are
 * looked up when the injected function is called, so each call returns a new array with the
 * translations of that moment.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { dateTimeFilterModi } from '../shared/constants/filters';

/**
 * The options are returned in this order. The literal types from "as const" let the compiler check
 * each second column against dateTimeFilterModi.
 */
const options = [
  ['DATE_FILTER_OPERATORS.ANYTIME', 'EVERYTIME', 'Default'],
  ['DATE_FILTER_OPERATORS.CUSTOM', 'CUSTOM', 'Default'],
  ['DATE_FILTER_OPERATORS.EMPTY', 'EMPTY', 'Default'],
  ['DATE_FILTER_OPERATORS.FILLED', 'FILLED', 'Default'],
  ['OVERDUE', 'OVERDUE', 'Day'],
  ['UPCOMING', 'UPCOMING', 'Day'],
  ['DATE_FILTER_OPERATORS.YESTERDAY', 'YESTERDAY', 'Day'],
  ['DATE_FILTER_OPERATORS.TODAY', 'TODAY', 'Day'],
  ['DATE_FILTER_OPERATORS.TOMORROW', 'TOMORROW', 'Day'],
  ['DATE_FILTER_OPERATORS.LAST_WEEK', 'LAST_WEEK', 'Week'],
  ['DATE_FILTER_OPERATORS.THIS_WEEK', 'THIS_WEEK', 'Week'],
  ['DATE_FILTER_OPERATORS.NEXT_WEEK', 'NEXT_WEEK', 'Week'],
  ['DATE_FILTER_OPERATORS.LAST_MONTH', 'LAST_MONTH', 'Month'],
  ['DATE_FILTER_OPERATORS.THIS_MONTH', 'THIS_MONTH', 'Month'],
  ['DATE_FILTER_OPERATORS.NEXT_MONTH', 'NEXT_MONTH', 'Month'],
  ['DATE_FILTER_OPERATORS.LAST_YEAR', 'LAST_YEAR', 'Year'],
  ['DATE_FILTER_OPERATORS.THIS_YEAR', 'THIS_YEAR', 'Year'],
  ['DATE_FILTER_OPERATORS.NEXT_YEAR', 'NEXT_YEAR', 'Year'],
] as const;

module('kelbro.ui.controls').factory(
  'getDateFilterOptions',
  inject(
    ['$translate'],
    ($translate) => () =>
      options.map(([id, modus, group]) => ({ name: $translate.instant(id), dateType: dateTimeFilterModi[modus], group })),
  ),
);
