/*
 * Builds the editors for text and link terms from one function, as they differ only in the
 * template, the term's property and the names of two operations. Each change of text$ is written
 * to the term through editor.change, which also notifies the filter.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { isInModus } from './isTermActive';
import { editorDirective } from './termEditor';

const makeEditor = (template: string, key: 'text' | 'link', operations: { onChanged: string; clear: string }) =>
  inject(['connectTermEditor'], (connectTermEditor) =>
    editorDirective(template, (scope, attributes) => {
      const editor = connectTermEditor(scope, attributes);
      // Has to run before the observable is created, which takes its first value from here. The
      // filter is not notified, because an empty string restricts no more than a missing one.
      editor.filterTerm[key] ??= '';
      const text$ = ObservableValue<string>(editor.filterTerm[key] as string);
      const onChanged = () => editor.change({ [key]: text$.getValue() ?? '' });
      onScopeEnd(scope, text$.onChange(onChanged));
      expose(editor, {
        text$,
        isEmptyMode: () => isInModus(editor.filterTerm, filterTermModi.EMPTY),
        [operations.onChanged]: onChanged,
        // Clearing goes through the observable, so the subscription above writes the empty string
        // to the term.
        [operations.clear]: () => text$.setValue(''),
      });
    }),
  );

lazyModule('tavrin.controls.filter')
  .directive(
    'kelbroUiTextfieldFilter',
    makeEditor('/lazy-modules/tavrin.controls.filter/textfieldFilter', 'text', {
      onChanged: 'onFilterTextChanged',
      clear: 'clearFilterText',
    }),
  )
  .directive(
    'kelbroUiLinkFilter',
    makeEditor('/lazy-modules/tavrin.controls.filter/linkFilter', 'link', { onChanged: 'onFilterLinkChanged', clear: 'clearFilterLink' }),
  );
