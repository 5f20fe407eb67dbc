import { inject } from '../../framework/injectables';
import { flag, validateParameters } from '../../shared/utils/validateParameters';
import type { DialogMode, DialogOptions } from '../contracts';

export const modes = { modal: 'modal', alert: 'alert', dropdown: 'dropdown', inline: 'inline', overlay: 'overlay' } as const;

export const dockModes = {
  innerLeft: 'innerLeft',
  innerRight: 'innerRight',
  outerLeft: 'outerLeft',
  outerRight: 'outerRight',
  none: 'none',
} as const;

const nothing = () => {};
const text = ['string', 'undefined'] as const;
const limit = (byDefault: number | null) => ({ type: ['number', 'null'] as const, default: byDefault });
const callback = { type: 'function', default: nothing } as const;

/** Validates the options of a dialog and adds defaults. If any are invalid, throws one error that lists all problems. */
export function checkOptions(options: DialogOptions, makeContainerKey: () => string) {
  const mode: DialogMode = options.mode ?? 'modal';
  const isPresentIn = (needed: DialogMode) => ({
    type: ['object', 'undefined'] as const,
    customCheck: (element: unknown) => mode !== needed || Boolean(element),
  });

  const checked = validateParameters(options, {
    title: { type: 'string', default: '' },
    listId: { type: ['number', 'undefined'] },
    about: { type: ['object', 'undefined'] },
    mode: { type: 'string', default: mode, customCheck: (name: string) => Object.hasOwn(modes, name) },
    isForFirstScreen: flag(false),
    showHeader: flag(true),
    keepCurrentFocus: flag(mode === 'inline'),
    submitOnEnter: flag(false),
    isForm: flag(mode === 'modal'),
    keepsTexts: flag(false),
    isWizard: flag(false),
    isAction: flag(false),
    maxHeightInDropdownMode: limit(null),
    maxWidthInDropdownMode: limit(null),
    useAsMaster: flag(false),
    useAsDetails: flag(false),
    dockableAs: { type: text },
    preferredDockMode: { type: 'string', default: dockModes.innerRight, customCheck: (name: string) => Object.hasOwn(dockModes, name) },
    alwaysDocked: flag(false),
    shouldCloseOnClickOutsideInInlineMode: { type: ['function', 'boolean'], default: () => false },
    shouldCloseOnStateChange: { type: 'function', default: () => true },
    isOfState: flag(false),
    recyclableAs: { type: text },
    preferredDropdownPositionX: { type: text },
    preferredDropdownPositionY: { type: text },
    coverUpToggleElement: flag(false),
    showDropdownArrow: flag(true),
    // `inject` turns a function into an array that AngularJS can instantiate
    controller: { type: ['function', 'array', 'string'], default: inject([], nothing) },
    controllerAs: { type: 'string', default: 'ctrl' },
    resolve: { type: 'object', default: {} },
    templateUrl: { type: text },
    template: { type: text },
    renderedElement: { type: ['object', 'undefined'] },
    containerKey: { type: 'string', default: options.containerKey ?? makeContainerKey() },
    toggleElement: isPresentIn('dropdown'),
    inlineContainer: isPresentIn('inline'),
    swipeToDismiss: flag(true),
    windowClassNames: { type: 'array', default: [] },
    dialogClassNames: { type: 'array', default: [] },
    isWithdrawn: { type: 'function', default: () => false },
    onBeforeDestroy: callback,
    onToggle: callback,
    onClosingAnimationComplete: callback,
  });

  const { shouldCloseOnClickOutsideInInlineMode: shouldClose } = checked;
  return typeof shouldClose === 'boolean' ? { ...checked, shouldCloseOnClickOutsideInInlineMode: () => shouldClose } : checked;
}
