import { isNil } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { entryValueKey, toEntryValues, type ValuePart } from '../../shared/utils/entries/entryValue';
import type { FormControl, ResultEntry } from '../contracts';
import type { FormHooks } from '../fill/formHooks';
import { findControlContext } from './controlFrame';

interface Bindings {
  control$: ReadOnlyObservableValue<FormControl>;
  resultEntry$: Observable<ResultEntry>;
  formHooks?: FormHooks;
  transactionId?: string;
  isVisible$: ReadOnlyObservableValue<boolean>;
}

/** Lets the designer show a control whose field is missing. Such a form cannot be filled in. */
const noElement = { uuid: 'none', name: '', businessData: {}, elementData: {} } as ListElement;

function connect($injector: Injector, scope: angular.IScope, attributes: angular.IAttributes, host: JQLite) {
  const bindings = $injector.get('tavgularComponentBindings')<Bindings>(scope, attributes, {
    control$: '<',
    resultEntry$: '=',
    formHooks: '*',
    transactionId: '*',
    isVisible$: '<',
  });
  const { control$, resultEntry$ } = bindings;
  const control = control$.getValue();
  const element: ListElement = control.element ?? noElement;
  expose(scope, { control$, control });

  // Values also come from the URL and the session storage, so don't rely on their types.
  const read = (part: ValuePart): unknown => resultEntry$.getValue()[entryValueKey(element, part)];
  const writeValues = (values: ResultEntry) => resultEntry$.setValue({ ...resultEntry$.getValue(), ...values });

  return {
    ...bindings,
    scope,
    host,
    control,
    element,
    memory: findControlContext(host)?.getValue().memory,
    read,
    readText(part: ValuePart) {
      const value = read(part);
      return typeof value === 'string' ? value : '';
    },
    readList<Item>(part: ValuePart): Item[] {
      const value = read(part);
      return Array.isArray(value) ? value.filter((item) => !isNil(item)) : [];
    },
    writeValues,
    write: (parts: Parameters<typeof toEntryValues>[1]) => writeValues(toEntryValues(element, parts)),
    /** Returns an error message if the control is required and has no answer. */
    demand: (hasAnswer: unknown) => (control.required && !hasAnswer ? $injector.get('$translate').instant('VALUE_IS_REQUIRED') : null),
  };
}

export type ControlConnection = ReturnType<typeof connect>;

/** Makes the controller of a control type's component. Adds `control` and `control$` to the scope for its template. */
export const controlController = (start: (connection: ControlConnection, $injector: Injector) => void) =>
  inject(['$attrs', '$element', '$injector', '$scope'], ($attrs, $element, $injector, $scope) => {
    start(connect($injector, $scope, $attrs, $element), $injector);
  });
