/*
 * Registers the settings for file and drawing controls. The file settings hold size, accepted
 * types and the drawing switch in observables of their own, which writeTogether copies to the
 * control as one change. Error texts are computed from the same observables. The drawing settings
 * keep no state and update the control's list of tools directly.
 */
import { xor } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { getReadableFileSize } from '../../shared/utils/numbers';
import { toNumber } from '../controls/rules';
import { defaultMaxFileSize } from '../controlTypes';
import { settingsController } from './connectSettings';
import { acceptsImages, findAcceptProblem, parseFileSize } from './parsing';

const drawingTools = [
  { id: 'clear', translateId: 'CLEAR_DRAWING' },
  { id: 'undoRedo', translateId: 'UNDO_AND_REDO' },
  { id: 'lineColorPicker', translateId: 'LINE_COLOR_PICKER' },
  { id: 'lineWidthSlider', translateId: 'LINE_WIDTH_SLIDER' },
  { id: 'brushPicker', translateId: 'BRUSH_PICKER' },
];

lazyModule('tavrin.forms.settings')
  .component('tavrinFormViewFileInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/file-input',
    controller: settingsController(({ scope, control, writeTogether, translate }, $injector) => {
      const maxFileSize$ = ObservableValue(toNumber(control.maxFileSize) ?? defaultMaxFileSize);
      const accept$ = ObservableValue(control.accept ?? '');
      // Drawings count as allowed unless the control says false, so a missing value means true.
      const allowDrawings$ = ObservableValue(control.allowDrawings !== false);
      // An empty accept text is stored as null, and read back as an empty text the next time.
      writeTogether({ maxFileSize: maxFileSize$, accept: accept$, allowDrawings: allowDrawings$ }, (values) => ({
        ...values,
        accept: values.accept || null,
      }));

      expose(scope, {
        accept$,
        allowDrawings$,
        helpUrl: $injector.get('operatorSettings').mimeTypesHelpUrl,
        sizeText$: computed(scope, [maxFileSize$], (size) => getReadableFileSize(size)),
        sizeError$: computed(scope, [maxFileSize$], (size) =>
          Number.isFinite(size) && size > 0 ? null : translate('CONTROLS.DATE.INVALID_INPUT'),
        ),
        acceptError$: computed(scope, [accept$], (accept) => {
          const problem = findAcceptProblem(accept);
          return problem && translate(problem.translateId, { expression: problem.expression });
        }),
        acceptsImages$: computed(scope, [accept$], acceptsImages),
        // Text that yields no size keeps the former one. A parsed size is stored, and sizeError$
        // then judges it.
        onSizeEditEnd: (text: string) => maxFileSize$.setValue(parseFileSize(text) ?? maxFileSize$.getValue()),
      });
    }),
  })

  .component('tavrinFormViewDrawingInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/drawing-input',
    controller: settingsController(({ scope, control$, update }) => {
      // xor adds the tool if it is absent and removes it if present: ['clear', 'undoRedo'] with
      // 'clear' becomes ['undoRedo'], and a second call gives ['undoRedo', 'clear'].
      expose(scope, { drawingTools, toggleToolEnabled: (tool: string) => update({ tools: xor(control$.getValue().tools ?? [], [tool]) }) });
    }),
  });
