import type { FabricObject } from 'fabric';
import { keyBy } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DrawingBrush, DrawingLogic, DrawingMode } from '../contracts';
import type { CanvasModel } from './canvasModel';

const smallestSize = 100;
const moveStep = 5;

/** A drawing can be part of a form, whose inputs must keep their keys. */
const isTyping = ({ target }: KeyboardEvent) =>
  target instanceof HTMLElement && (target.matches('input, textarea') || target.isContentEditable);

lazyModule('tavrin.dialogs').factory(
  'TavrinUiDrawingLogic',
  inject(
    [
      '$injector',
      '$q',
      '$rootScope',
      '$translate',
      'EventKeyCodes',
      'ShortcutService',
      'TavrinFileService',
      'TavrinGlobalEventService',
      'tavrinIsOnTouchScreen',
    ],
    ($injector, $q, $rootScope, $translate, keys, ShortcutService, TavrinFileService, TavrinGlobalEventService, tavrinIsOnTouchScreen) =>
      ({
        lineColor = '#007aff',
        backgroundColor = '#fff',
        backgroundImageUrl = null,
        lineWidth = 6,
        shortcuts = true,
        takesPastedFiles = true,
        state,
      } = {}) => {
        const modi: readonly DrawingMode[] = [
          {
            id: 'TOUCH_SCROLL',
            name: $translate.instant('DRAWING.SCROLL'),
            iconClassNames: 'fa fa-arrows',
            visible: tavrinIsOnTouchScreen,
          },
          { id: 'SELECTION', name: $translate.instant('BUTTONS.SELECT'), iconClassNames: 'fa fa-mouse-pointer', visible: true },
          { id: 'DRAWING', name: $translate.instant('FILES.DRAWING'), iconClassNames: 'tvi tvi-theme-o', visible: true },
        ];
        const brushOptions: readonly DrawingBrush[] = [
          { id: 'PencilBrush', name: $translate.instant('PENCIL') },
          { id: 'CircleBrush', name: $translate.instant('CIRCLE') },
          { id: 'SprayBrush', name: $translate.instant('SPRAY') },
          { id: 'PatternBrush', name: $translate.instant('DRAWING.PATTERN_CIRCLE') },
          { id: 'hline', name: $translate.instant('DRAWING.PATTERN_HORIZONTAL_LINE') },
          { id: 'vline', name: $translate.instant('DRAWING.PATTERN_VERTICAL_LINE') },
          { id: 'square', name: $translate.instant('DRAWING.PATTERN_SQUARE') },
          { id: 'diamond', name: $translate.instant('DRAWING.PATTERN_DIAMOND') },
        ];

        const canvasWidth$ = ObservableValue<number | undefined>(undefined);
        const canvasHeight$ = ObservableValue<number | undefined>(undefined);
        const initialSizeIsSet$ = ObservableValue(false);
        const activeObject$ = ObservableValue<FabricObject | undefined>(undefined);
        const hasContent$ = ObservableValue(false);
        const canRedo$ = ObservableValue(false);
        const isDrawn$ = ObservableValue(false);
        const mode$ = ObservableValue<DrawingMode['id']>('DRAWING');
        const lineWidth$ = ObservableValue(lineWidth);
        const lineColor$ = ObservableValue(lineColor);
        const brush$ = ObservableValue(brushOptions[0]);

        const ends: (() => void)[] = [];
        let isDestroyed = false;
        let made: CanvasModel | undefined;
        const model = () => {
          if (!made) throw new Error('The drawing surface has no canvas yet.');
          return made;
        };

        async function loadImage(url: string) {
          const tellFailure = startAttempt($injector, { textId: 'DRAWING.IMAGE_NOT_LOADED' });
          try {
            return await model().loadImage(url);
          } catch {
            tellFailure();
            throw new Error($translate.instant('DRAWING.IMAGE_NOT_LOADED'));
          }
        }

        async function setBackground() {
          const { canvas } = model();
          if (!backgroundImageUrl) {
            canvas.backgroundColor = backgroundColor;
            canvas.requestRenderAll();
            return;
          }
          const image = await loadImage(backgroundImageUrl);
          // the canvas gets the aspect ratio of the image
          if (image.width >= canvasWidth$.getValue()!) {
            image.scaleToWidth(canvasWidth$.getValue()!);
            canvasHeight$.setValue(Math.round(image.getScaledHeight()));
          } else if (image.height >= canvasHeight$.getValue()!) {
            image.scaleToHeight(canvasHeight$.getValue()!);
            canvasWidth$.setValue(Math.round(image.getScaledWidth()));
          } else {
            canvasWidth$.setValue(image.width);
            canvasHeight$.setValue(image.height);
          }
          canvas.add(image);
        }

        async function insertFile(file: File) {
          if (!TavrinFileService.canBeShownAsImage({ mimetype: file.type })) return;
          const { canvas } = model();
          const url = TavrinFileService.createObjectURL(file);
          // keep the URL, since undo loads the image again
          ends.push(() => URL.revokeObjectURL(url));
          const image = await loadImage(url);
          const scale = Math.min(canvas.width / image.width, canvas.height / image.height);
          if (scale < 1) image.scale(scale);
          canvas.add(image);
        }

        /** Returns whether the key was handled. */
        function handleKey(event: KeyboardEvent): boolean {
          const { isTextbox, move, remove, undo, redo, zoom } = model();
          const object = activeObject$.getValue();
          // keys belong to a text while it is edited
          if (isTextbox(object) && object.isEditing) return false;
          const steps: Record<number, [x: number, y: number]> = {
            [keys.UpArrow]: [0, -moveStep],
            [keys.DownArrow]: [0, moveStep],
            [keys.LeftArrow]: [-moveStep, 0],
            [keys.RightArrow]: [moveStep, 0],
          };
          if (ShortcutService.isUndo(event)) void undo();
          else if (ShortcutService.isRedo(event)) void redo();
          else if (event.keyCode === keys.Plus) zoom(1);
          else if (event.keyCode === keys.Minus) zoom(-1);
          else if (object && steps[event.keyCode]) move(object, ...steps[event.keyCode]);
          else if (object && [keys.Delete, keys.Backspace].includes(event.keyCode)) remove(object);
          else return false;
          return true;
        }

        function followKeys() {
          const identifier = {};
          const onKeyDown = (event: KeyboardEvent) => {
            if (isTyping(event) || model().canvas.getElement().closest('[inert]')) return;
            if (TavrinGlobalEventService.hasKeyListenerAccess(identifier, event) && handleKey(event)) event.preventDefault();
          };
          window.addEventListener('keydown', onKeyDown);
          const isWriting = () => {
            const object = activeObject$.getValue();
            return model().isTextbox(object) && object.isEditing;
          };
          // Escape ends editing a text; otherwise it is handled by the dialog around the drawing
          const release = TavrinGlobalEventService.requestExclusiveKeyListenerAccess(
            identifier,
            ({ keyCode }) => keyCode !== keys.ESC || isWriting(),
          );
          ends.push(
            () => void release(),
            () => window.removeEventListener('keydown', onKeyDown),
          );
        }

        function bind({ canvas, setBrush }: CanvasModel) {
          ends.push(
            ObservableValue.stream([canvasWidth$, canvasHeight$], (width, height) => {
              if (width && height) canvas.setDimensions({ width, height });
            }),
            mode$.stream((mode) => {
              canvas.isDrawingMode = mode === 'DRAWING';
            }),
            ObservableValue.stream([brush$, lineColor$, lineWidth$], ({ id }, color, width) => setBrush(id, color, width)),
            TavrinFileService.onFilesPasted((files) => {
              if (!takesPastedFiles) return;
              // files that fail to load have been reported
              for (const file of files) insertFile(file).catch(() => {});
              mode$.setValue('SELECTION');
            }),
          );
          if (shortcuts) followKeys();
        }

        async function initialize(element: HTMLCanvasElement, scrollContainer: Element) {
          const { makeCanvasModel } = await import('./canvasModel');
          if (isDestroyed) return;
          // the canvas triggers its events outside AngularJS digests
          const inDigest =
            <Value>(set: (value: Value) => void) =>
            (value: Value) =>
              void $rootScope.$applyAsync(() => set(value));
          made = makeCanvasModel(element, {
            onSelectionChanged: inDigest(activeObject$.setValue),
            onHistoryChanged: inDigest(({ canUndo, canRedo, isDrawn }) => {
              hasContent$.setValue(canUndo);
              canRedo$.setValue(canRedo);
              isDrawn$.setValue(isDrawn);
            }),
          });
          const { canvas } = made;
          ends.push(() => void canvas.dispose());
          bind(made);

          // wait until the page has its layout
          await new Promise((resolve) => setTimeout(resolve));
          if (isDestroyed) return;
          canvasWidth$.setValue(Math.max(scrollContainer.clientWidth, smallestSize));
          canvasHeight$.setValue(Math.max(scrollContainer.clientHeight, smallestSize));
          // a background that fails to load has been reported, and the user can still draw
          await setBackground().catch(() => {});
          if (isDestroyed) return;
          made.startHistory();
          if (state) {
            await made.restore(state);
            // it may have been drawn on a wider canvas, while the phone was turned
            canvasWidth$.setValue(Math.max(canvasWidth$.getValue()!, ...canvas.getObjects().map((object) => object.getCoords()[1].x)));
          }
          if (isDestroyed) return;
          initialSizeIsSet$.setValue(true);
        }

        return {
          initialize: ({ canvas, scrollContainer }) => $q.when(initialize(canvas, scrollContainer)),
          buildResult() {
            const tellFailure = startAttempt($injector, { action: 'save drawing' });
            return $q.when(model().toPng()).then(
              (blob) => ({ file: new File([blob], `${$translate.instant('FILES.DRAWING')}.png`, { type: blob.type }) }),
              (error) => {
                tellFailure();
                return $q.reject(error);
              },
            );
          },
          getState: () => made?.getState(),
          destroy() {
            isDestroyed = true;
            for (const end of ends.splice(0).reverse()) {
              try {
                end();
              } catch (error) {
                // continue with the other clean-up functions
                console.error(error);
              }
            }
          },
          discardActiveObject() {
            model().canvas.discardActiveObject();
            model().canvas.requestRenderAll();
          },
          setForActiveObject(properties) {
            const { canvas } = model();
            const object = canvas.getActiveObject();
            if (!object) return;
            object.set(properties);
            canvas.fire('object:modified', { target: object });
            canvas.requestRenderAll();
          },
          clearCanvas: () => model().clear(),
          removeObjectFromCanvas: (object) => model().remove(object),
          insertImageFromUrl(url) {
            mode$.setValue('SELECTION');
            return $q.when(loadImage(url)).then((image) => void model().canvas.add(image));
          },
          insertText(text = 'Text') {
            model().insertText(text);
            mode$.setValue('SELECTION');
          },
          isTextbox: (object) => made?.isTextbox(object) ?? false,
          undo: () => void model().undo(),
          redo: () => void model().redo(),
          initialSizeIsSet$: initialSizeIsSet$.readOnly(),
          canvasWidth$,
          canvasHeight$,
          mode$,
          modi,
          modiById: keyBy(modi, 'id') as DrawingLogic['modiById'],
          activeObject$: activeObject$.readOnly(),
          hasContent$: hasContent$.readOnly(),
          canRedo$: canRedo$.readOnly(),
          isDrawn$: isDrawn$.readOnly(),
          lineColor$,
          lineWidth$,
          minLineWidth: 1,
          maxLineWidth: 400,
          brush$,
          brushOptions,
        };
      },
  ),
);
