/*
 * Holds the docking state that the dialog service exposes: settings per dialog key, a width per
 * area, the enabled areas and whether a drag is running. The state starts from storage merged over
 * defaults, and changes are written back after a delay. Stored settings and enabled areas are kept
 * apart: readers get a dialog as undocked while its area is disabled, but its settings stay
 * unchanged. Updates replace the whole record in the observable and do not modify it in place.
 */
import { isPlainObject, mapValues, pickBy, sortBy } from 'lodash-es';
import type { KeyValueStorage, ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { angular } from '../../framework/angular';
import type { DockMode, DockSettings, DockSettingsMap, OpenDialogContainer, TavrinUiDialogService } from '../contracts';

type DockMembers = Pick<
  TavrinUiDialogService,
  | 'dockSettings$'
  | 'enabledDockModes$'
  | 'widthPerDockMode$'
  | 'dockableDialogsDragInProgress$'
  | 'getDockSettingsForKey'
  | 'streamDockSettingsForKey'
  | 'streamIsDockedAndOpenForKey'
  | 'countDocked'
  | 'updateDockSettings'
  | 'setDockSettings'
  | 'getAnchorForDockedDialog'
  | 'setDockableDialogsDragInProgress'
  | 'getWidthForDockMode'
  | 'setWidthForDockMode'
>;

interface Needs {
  storage: KeyValueStorage;
  /** The defaults of the edition. */
  defaults: Record<string, Partial<DockSettings>>;
  normalize(settings: DockSettingsMap): DockSettingsMap;
  isOnPhone: boolean;
  isInsideAFrame: boolean;
  /**
   * A function, because the list is needed as it is at the time of each call.
   */
  getOpenContainers(): readonly OpenDialogContainer[];
  triggerResize(): void;
}

const settingsKey = 'tavrinDockSettings';
const widthsKey = 'tavrinWidthPerDockMode';
const writeDelay = 500;
/** The number of positions in a dock area, from top to bottom. */
const anchors = 10;

/**
 * These widths also decide what is stored: a width equal to its default is left out, so it follows
 * a later change of the default.
 */
const defaultWidths: Record<string, number> = { outerRight: 400, outerLeft: 320, innerLeft: 280, innerRight: 280 };

const openOnTheLeft: Partial<DockSettings> = { dockMode: 'innerLeft', isOpen: true, sortOrder: 0 };
const defaultSettings: DockSettingsMap = {
  entryDetails: { dockMode: 'outerRight', isOpen: false, sortOrder: 0 },
  userTagsFilter: openOnTheLeft,
  userAssignmentsFilter: openOnTheLeft,
  mindmapUnconnectedEntries: openOnTheLeft,
  calendarUndatedEntries: openOnTheLeft,
  userCalendarSources: { dockMode: 'innerLeft', isOpen: true },
  hierarchyUnconnectedEntries: openOnTheLeft,
  wikiNavigation: openOnTheLeft,
};

const dockModes: readonly DockMode[] = ['outerRight', 'innerRight', 'innerLeft', 'outerLeft'];

/** Below this width, there is no space for the navigation next to the page. The style sheet of the dock areas uses the same width. */
const narrowWindow = '(max-width: 700px)';

/**
 * The answer for a dialog that has no enabled area. It also supplies `sortOrder` where settings
 * have none.
 */
const undocked: DockSettings = { dockMode: 'none', sortOrder: 0 };

/** Stores which dialogs are docked where, their order, and the widths of the dock areas for the next visit. */
export function makeDockSettings(needs: Needs): DockMembers {
  const { storage, isOnPhone, isInsideAFrame, getOpenContainers, triggerResize } = needs;
  // Merged field by field, so an edition can change only `isOpen` of a dialog and keep its default
  // area. Keys that only the edition knows are included.
  const defaults: DockSettingsMap = mapValues({ ...defaultSettings, ...needs.defaults }, (_, key) => ({
    ...defaultSettings[key],
    ...needs.defaults?.[key],
  }));

  /** Returns the stored settings, merged over the defaults. */
  function read<Value>(key: string, fallback: Readonly<Record<string, Value>>): Record<string, Value> {
    // Broken JSON must not stop the start of the client, so it is logged and the defaults are
    // used. A key that was never stored counts as an empty record.
    try {
      const stored = JSON.parse(storage.getItem(key) || '{}');
      // The merge is shallow: a stored entry replaces the whole default entry of the same key.
      if (isPlainObject(stored)) return { ...fallback, ...stored };
      console.error(`What is stored as ${key} is no record.`);
    } catch (error) {
      console.error(error);
    }
    return { ...fallback };
  }

  /** Stores changes after a short delay, or before the page is closed. */
  function keep<Value>(value$: Observable<Value>, store: (value: Value) => void) {
    // Shared by both triggers below. Whichever comes first writes the value, and the other finds
    // nothing left to do.
    let isStored = true;
    const storeChange = () => {
      if (isStored) return;
      isStored = true;
      store(value$.getValue());
    };
    value$.onChange(() => {
      isStored = false;
    });
    // The delay restarts with further changes, so dragging an edge leads to one write at the end
    // and not to one per mouse move.
    ObservableValue.debounce(value$, writeDelay).onChange(storeChange);
    window.addEventListener('pagehide', storeChange);
  }

  const dockSettings$ = ObservableValue.normalized<DockSettingsMap>(
    isInsideAFrame ? defaults : read(settingsKey, defaults),
    needs.normalize,
  );
  // Inside a frame, the dock settings start from the defaults and are not written, so the stored
  // ones stay as they are.
  if (!isInsideAFrame) keep(dockSettings$, (settings) => storage.setItem(settingsKey, JSON.stringify(settings)));

  const widthPerDockMode$ = ObservableValue(read(widthsKey, defaultWidths));
  keep(widthPerDockMode$, (widths) => {
    storage.setItem(widthsKey, JSON.stringify(pickBy(widths, (width, dockMode) => width !== defaultWidths[dockMode])));
    triggerResize();
  });

  const enabledDockModes$ = ObservableValue<readonly DockMode[]>(isOnPhone ? [] : dockModes);
  if (!isOnPhone) {
    const width = matchMedia(narrowWindow);
    // At 700 pixels `outerLeft` is disabled, at 701 it is enabled again.
    const followWidth = () => enabledDockModes$.setValue(width.matches ? dockModes.filter((mode) => mode !== 'outerLeft') : dockModes);
    // The event only reports later changes, so the initial width must be applied here.
    followWidth();
    width.addEventListener('change', followWidth);
  }
  const dragInProgress$ = ObservableValue(false);

  function getDockSettingsForKey(dockKey: string | undefined): DockSettings {
    const settings = dockKey === undefined ? undefined : dockSettings$.getValue()[dockKey];
    // `none` is not among the enabled areas, so it ends up as `undocked` too, as do unknown keys.
    // That result has no `isOpen`.
    return settings?.dockMode && enabledDockModes$.getValue().includes(settings.dockMode) ? { ...undocked, ...settings } : undocked;
  }

  // Enabled areas are a source as well, because a narrower window can undock a dialog without any
  // change of its settings.
  const streamDockSettingsForKey: DockMembers['streamDockSettingsForKey'] = (dockKey, callback) =>
    ObservableValue.stream([dockSettings$, enabledDockModes$], () => callback(getDockSettingsForKey(dockKey)));

  // Counts open containers, not stored settings, so closed dialogs are left out although they keep
  // their positions.
  const countDocked = (dockMode: DockMode | undefined) =>
    getOpenContainers().filter(
      ({ controller }) => controller.dockableAs && getDockSettingsForKey(controller.dockableAs).dockMode === dockMode,
    ).length;

  /** Converts a position among the visible dialogs to one that includes closed dialogs. */
  function findPlace(keys: readonly string[], shownBefore: number) {
    // With the keys one, two, three, of which one is closed, and one dialog shown before, the last
    // shown is two and the result is 2. If nothing is shown before, the result is 0.
    const shown = keys.filter((key) => getOpenContainers().some(({ controller }) => controller.dockableAs === key));
    const last = shown[shownBefore - 1];
    return last ? keys.indexOf(last) + 1 : shownBefore;
  }

  return {
    dockSettings$: dockSettings$.readOnly(),
    enabledDockModes$: enabledDockModes$.readOnly(),
    widthPerDockMode$: widthPerDockMode$.readOnly(),
    dockableDialogsDragInProgress$: dragInProgress$.readOnly(),
    getDockSettingsForKey,
    streamDockSettingsForKey,
    streamIsDockedAndOpenForKey: (dockKey, callback) =>
      streamDockSettingsForKey(dockKey, ({ dockMode, isOpen }) => callback(dockMode !== 'none' && isOpen === true)),
    countDocked,

    updateDockSettings({ key, ...update }) {
      const all = dockSettings$.getValue();
      // Taken from the update and not from the merged settings, so that a mere change of `isOpen`
      // does not reorder the area.
      const { dockMode } = update;
      // Later entries win: first the values for a new key, then the stored settings, then the
      // update. Undefined values are dropped, as they would otherwise erase stored ones.
      const settings: Partial<DockSettings> = {
        dockMode: 'none',
        isOpen: true,
        ...all[key],
        ...pickBy(update, (value) => value !== undefined),
      };
      // other dialogs are only affected by positions in a dock area; an undocked dialog keeps its last position
      if (!dockMode || dockMode === 'none') {
        dockSettings$.setValue({ ...all, [key]: settings });
        return;
      }
      // Without the dialog itself, so that it is not listed twice when it moves within its area.
      const others = sortBy(
        Object.keys(all).filter((other) => other !== key && all[other].dockMode === dockMode),
        (other) => all[other].sortOrder ?? 0,
      );
      // a dialog that is docked again returns to its old position
      const place = update.sortOrder === undefined && settings.sortOrder;
      // A stored position already includes closed dialogs and is used as it is. A position from
      // the caller counts only visible ones and must be converted; without either, the dialog goes
      // after the open ones.
      const inOrder = others.toSpliced(
        typeof place === 'number' ? place : findPlace(others, update.sortOrder ?? countDocked(dockMode)),
        0,
        key,
      );
      // Numbers the whole area anew from 0, without gaps or duplicates. Other areas keep their
      // numbers.
      const changed = Object.fromEntries(inOrder.map((name, sortOrder) => [name, { ...(name === key ? settings : all[name]), sortOrder }]));
      dockSettings$.setValue({ ...all, ...changed });
    },

    // Replaces everything: keys that are not passed go back to their defaults.
    setDockSettings: (settings) => dockSettings$.setValue({ ...defaults, ...settings }),

    // closed dialogs also have positions, so all dialogs after the last position share it
    getAnchorForDockedDialog: ({ dockMode, sortOrder }) =>
      angular
        .element(document.body)
        .find(`[dock-mode="${dockMode}"] [sort-order-anchor="${Math.min(sortOrder, anchors - 1)}"]`)
        .first(),

    setDockableDialogsDragInProgress: (inProgress) => dragInProgress$.setValue(inProgress),
    getWidthForDockMode: (dockMode) => widthPerDockMode$.getValue()[dockMode],
    setWidthForDockMode: (dockMode, width) => widthPerDockMode$.setValue({ ...widthPerDockMode$.getValue(), [dockMode]: width }),
  };
}
