import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ExpressionContext } from '../../shared/automations/steps';
import type { AutomationExpression } from '../../shared/records';
import { flushEditsEvent } from '../model/editing';
import { convertDocumentToTemplateExpression, convertTemplateExpressionToDocument } from './templateDocument';
import { createEditor, type Editor, type EditorOptions, getDocument, insertExpression } from './templateEditor';

interface Bindings {
  expression$: ReadOnlyObservableValue<AutomationExpression>;
  context$: ReadOnlyObservableValue<ExpressionContext | undefined>;
  label$: ReadOnlyObservableValue<string>;
  /** True for an input of several lines, as for a comment. */
  large: boolean;
  onChange(locals: { expression: AutomationExpression }): void;
}

const REPORT_DEBOUNCE = 100;

const chipMarkup = `<tavrin-template-expression-placeholder
  editor="editor" expression="expression" get-position="getPosition" context="context$"></tavrin-template-expression-placeholder>`;

/** Edits a template. Reads its expression only once, because setting the text again would move the caret. */
lazyModule('tavrin.automations').component('tavrinTemplateExpression', {
  templateUrl: '/lazy-modules/tavrin.automations/tavrin-template-expression',
  controller: inject(
    [
      '$attrs',
      '$compile',
      '$element',
      '$scope',
      'SelectTemplateExpressionPlaceholderDialog',
      'tavgularComponentBindings',
      'TavrinGlobalEventService',
    ],
    (
      $attrs,
      $compile,
      $element,
      $scope,
      SelectTemplateExpressionPlaceholderDialog,
      tavgularComponentBindings,
      TavrinGlobalEventService,
    ) => {
      const { expression$, context$, label$, large, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        expression$: '$',
        context$: '$',
        label$: '$',
        large: '!',
        onChange: '&',
      });
      // Unique for each editor, because a release takes effect only in the next tick, when the next editor may already have the focus.
      const keyListenerId = `tavrin-automation-template-expression-editor-${$scope.$id}`;
      const releaseKeys = () => TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(keyListenerId);
      let editor: Editor;

      const report = debounce(() => {
        onChange({ expression: convertDocumentToTemplateExpression(getDocument(editor)) });
        $scope.$applyAsync();
      }, REPORT_DEBOUNCE);

      const renderChip: EditorOptions['renderPlaceholderElement'] = ({ model, getPosition }) => {
        const scope = $scope.$new();
        // The first chips are drawn while the editor is being created.
        expose(scope, { editor: () => editor, expression: model, getPosition, context$ });
        const [element] = $compile(chipMarkup)(scope);
        $scope.$applyAsync();
        return { element, onDestroy: () => scope.$destroy() };
      };

      function start() {
        const host = $element.find('.tavrin-automation__template-expression__editor');
        const content = convertTemplateExpressionToDocument(expression$.getValue());
        editor = createEditor({ element: host[0], content, renderPlaceholderElement: renderChip, onUpdate: report });
        host
          .on('focusin', () => TavrinGlobalEventService.requestExclusiveKeyListenerAccess(keyListenerId))
          .on('focusout', () => {
            releaseKeys();
            report.flush();
          })
          // The first Escape only leaves the text field, and the next one cancels the dialog.
          .on('keydown', ({ key }) => (key === 'Escape' && !editor.composing ? host.closest('.tavrin-ui-dialog')[0]?.focus() : undefined));
        onScopeEnd($scope, report.cancel, releaseKeys, () => editor.destroy());
      }

      $scope.$on(flushEditsEvent, () => report.flush());
      expose($scope, {
        label$,
        large,
        getPlaceholderDialog() {
          const context = context$.getValue();
          if (!context) return null;
          // The dialog returns the focus to its previous place.
          editor.focus();
          return SelectTemplateExpressionPlaceholderDialog({ context });
        },
        insertPlaceholder: (expression: AutomationExpression) => insertExpression(editor, expression),
      });
      return { $postLink: start };
    },
  ),
});
