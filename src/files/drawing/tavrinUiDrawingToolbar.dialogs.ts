import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DrawingBrush, DrawingLogic } from '../contracts';

const tools = [
  'modes',
  'size',
  'clear',
  'undoRedo',
  'insertText',
  'insertImage',
  'removeActiveObject',
  'brushPicker',
  'lineColorPicker',
  'textColorPicker',
  'lineWidthSlider',
];

interface Bindings {
  drawingLogic: DrawingLogic;
  show$?: ReadOnlyObservableValue<string[] | undefined>;
  hide$?: ReadOnlyObservableValue<string[] | undefined>;
}

/** The toolbar of a drawing. `show` or `hide` select its tools. */
lazyModule('tavrin.dialogs').component('tavrinUiDrawingToolbar', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-drawing-toolbar',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'TavrinConfirmService',
      'TavrinUiColorSelectDialog',
      'TavrinUiSelectDialog',
      'tavgularComponentBindings',
    ],
    ($attrs, $scope, $translate, TavrinConfirmService, TavrinUiColorSelectDialog, TavrinUiSelectDialog, tavgularComponentBindings) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, { drawingLogic: '*', show$: '?$', hide$: '?$' });
      const { drawingLogic } = bindings;
      const { activeObject$, brush$, brushOptions, lineWidth$, maxLineWidth, minLineWidth, mode$, modi } = drawingLogic;

      const show$ = computed($scope, [bindings.show$, bindings.hide$], (shown?: string[], hidden: string[] = []) =>
        Object.fromEntries(tools.map((tool) => [tool, shown ? shown.includes(tool) : !hidden.includes(tool)])),
      );

      // use a logarithmic scale, because the difference is more visible for thin lines
      const scale = Math.log(maxLineWidth / minLineWidth) / 100;
      const lineWidthSliderModel$ = ObservableValue(0);
      const ends = [
        lineWidth$.stream((width) => lineWidthSliderModel$.setValue(Math.log(width / minLineWidth) / scale)),
        lineWidthSliderModel$.onChange((position) => {
          const width = minLineWidth * Math.exp(position * scale);
          if (Math.abs(width - lineWidth$.getValue()) > 1e-6) lineWidth$.setValue(width);
        }),
      ];
      onScopeEnd($scope, () => {
        for (const end of ends) end();
      });

      expose($scope, {
        drawingLogic,
        show$,
        renderToolbar$: computed($scope, [show$], (show) => Object.values(show).some(Boolean)),
        modes$: ObservableValue(modi.filter(({ visible }) => visible)),
        mode$,
        lineWidthSliderModel$,
        textboxIsSelected$: computed($scope, [activeObject$], drawingLogic.isTextbox),
        insertImage: () =>
          TavrinConfirmService.prompt({
            text: $translate.instant('RICH_TEXT_EDITOR.ADD_IMAGE.URL_LABEL'),
            inputPlaceholder: $translate.instant('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER'),
          })
            .then((url) => (url.trim() ? drawingLogic.insertImageFromUrl(url.trim()) : undefined))
            // cancelled, or already reported by the drawing surface
            .catch(noop),
        removeActiveObject() {
          const object = activeObject$.getValue();
          if (object) drawingLogic.removeObjectFromCanvas(object);
        },
        getBrushDialog: () =>
          TavrinUiSelectDialog<DrawingBrush>({ options: brushOptions, key: 'id', displayKey: 'name', initialOption: brush$.getValue() }),
        getColorDialog: () => TavrinUiColorSelectDialog({ extendedPicker: true }),
      });
    },
  ),
});
