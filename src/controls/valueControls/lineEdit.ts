import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ValueControl } from './valueControl';

/** Edits a number or link. It is read in the same way as in a table, so a text that does not fit the field is kept, marked as not saved. */
export function connectLineEdit($injector: Injector, control: ValueControl) {
  const CellTexts = $injector.get('CellTexts');
  const { list$, listElement$, listEntry$, controlMode$, ControlModi } = control;
  const getTarget = () => ({
    list: list$.getValue(),
    listElement: listElement$.getValue(),
    listEntry: $injector.get('TavrinStore').withOwnChanges(listEntry$.getValue()),
  });
  const changes$ = ObservableValue(0);
  const unsaved$ = computed(control, [listElement$, listEntry$, changes$], () => CellTexts.getUnsaved(getTarget()));

  const getText = () => CellTexts.getUnsaved(getTarget()) ?? CellTexts.getText(getTarget());
  let shown = getText();
  const input$ = ObservableValue<string | null>(shown);
  const inputElement$ = ObservableValue<JQLite | null>(null);
  function show() {
    shown = getText();
    input$.setValue(shown);
  }

  onScopeEnd(
    control,
    controlMode$.onChange((mode) => mode === ControlModi.EDIT && show()),
    $injector.get('$rootScope').$on('tavrin-unsaved-cell-text-changed', () => changes$.setValue(changes$.getValue() + 1)),
  );

  return {
    unsaved$,
    input$,
    inputElement$,
    reset() {
      CellTexts.forgetUnsaved(getTarget());
      show();
    },
    update() {
      const typed = input$.getValue() ?? '';
      // others may have changed the value in the meantime, so an unchanged input must not be saved
      return $injector.get('$q').resolve(typed === shown ? undefined : CellTexts.write(getTarget(), typed));
    },
    focusMe: () => inputElement$.getValue()?.trigger('focus'),
  };
}
