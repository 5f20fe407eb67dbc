/*
 * Draws one chip inside the template editor and offers a menu to copy, duplicate or delete it. The
 * component asks AutomationService for the chip's title and validity, and asks again when the
 * context changes. On opening the menu it takes the chip's current position and passes it on with
 * the editor. The menu closes first and then runs the matching editor function at that position.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ExpressionContext } from '../../shared/automations/steps';
import type { DialogHandle } from '../../ui/contracts';
import { copyExpressionAtPosition, deleteExpressionAtPosition, duplicateExpressionAtPosition, type Editor } from './templateEditor';

/**
 * Adds the factory registered below to the injector's types, so that the component can request it
 * by name and have its parameters checked.
 */
declare module '../../framework/injectables' {
  interface Injectables {
    TemplateExpressionPlaceholderDialog: (parameters: {
      title: string;
      editor: Editor;
      /**
       * Position of the chip when the menu was opened. It is a plain number and does not follow
       * later edits.
       */
      position: number;
      expression: unknown;
      isPlaceholderValid: boolean;
    }) => DialogHandle;
  }
}

interface Bindings {
  /**
   * A function instead of the editor itself, because chips can be drawn before the editor exists.
   * Call it only in response to a user action.
   */
  editor(): Editor;
  expression: unknown;
  /**
   * Undefined when the chip no longer has a place in the document.
   */
  getPosition(): number | undefined;
  context$: ReadOnlyObservableValue<ExpressionContext | undefined>;
}

lazyModule('tavrin.automations')
  /** Shows a chip in the template editor. */
  .component('tavrinTemplateExpressionPlaceholder', {
    templateUrl: '/lazy-modules/tavrin.automations/tavrin-template-expression-placeholder',
    controller: inject(
      ['$attrs', '$scope', 'AutomationService', 'tavgularComponentBindings', 'TemplateExpressionPlaceholderDialog'],
      ($attrs, $scope, AutomationService, tavgularComponentBindings, TemplateExpressionPlaceholderDialog) => {
        const { editor, expression, getPosition, context$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
          editor: '*',
          expression: '*',
          getPosition: '*',
          context$: '<',
        });
        // Computed asynchronously, so there may be no value at first. The expression is fixed for
        // the life of the chip, which leaves the context as the only dependency.
        const placeholder$ = $scope.AsyncComputedObservableValue([context$], (context) =>
          AutomationService.getTemplateExpressionPlaceholder({ expression, context }),
        );

        expose($scope, {
          placeholder$,
          getPlaceholderDialog() {
            const [placeholder, position] = [placeholder$.getValue(), getPosition()];
            // No menu without a resolved placeholder, a context or a position, since the commands
            // would have nothing definite to act on.
            if (!placeholder || !context$.getValue() || position === undefined) return null;
            // A placeholder can exist without an expression, with just a title to show. The menu
            // still opens then and is told that the chip is not valid.
            const isPlaceholderValid = Boolean(placeholder.expression);
            return TemplateExpressionPlaceholderDialog({
              title: placeholder.title,
              editor: editor(),
              position,
              expression,
              isPlaceholderValid,
            });
          },
        });
      },
    ),
  })

  .factory(
    'TemplateExpressionPlaceholderDialog',
    inject(
      ['TavrinUiDialogService'],
      (TavrinUiDialogService) =>
        ({ title, editor, position, expression, isPlaceholderValid }) =>
          TavrinUiDialogService.createContextMenu({
            title,
            templateUrl: '/lazy-modules/tavrin.automations/template-expression-placeholder-dialog',
            controller: inject(['$dialog', '$scope', '$timeout'], ($dialog, $scope, $timeout) => {
              /** Waits for the next tick, when the menu has released the focus. */
              const closeAndRun = (run: () => void) => () => {
                // The order is essential: the editor functions focus the editor, and a menu that
                // is still open would compete for that focus.
                $dialog.submit();
                void $timeout(run);
              };
              expose($scope, {
                title,
                isPlaceholderValid,
                copyExpression: closeAndRun(() => copyExpressionAtPosition(editor, position)),
                duplicateExpression: closeAndRun(() => duplicateExpressionAtPosition(editor, position, expression)),
                deleteExpression: closeAndRun(() => deleteExpressionAtPosition(editor, position)),
              });
            }),
          }),
    ),
  );
