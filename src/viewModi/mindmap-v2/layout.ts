import { debounce, difference, isString, keys, omitBy, pickBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Uuid } from '../../shared/records';
import type { Transaction } from '../../shell/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { BranchColors, NodePositions, Point } from './geometry';

/** Whoever adds a node may also be about to send where it belongs, for instance when the connection is back. */
const TIME_FOR_OTHERS = 2000;
/** Also keeps a damaged setting from blowing up the canvas. */
const MAX_OFFSET = 1_000_000;
const isOffset = (value: Partial<Point> | null) =>
  [value?.x, value?.y].every((length) => typeof length === 'number' && Math.abs(length) <= MAX_OFFSET);

interface Changes {
  nodePositions?: NodePositions;
  branchColors?: BranchColors;
  zoomFactor?: number;
}

export type Layout = ReturnType<typeof followLayout>;

/**
 * The offsets and colours in the view's settings. Every stored version of the view replaces its settings, the echo of an earlier
 * save too, so changes are kept here, on top of the settings, until they have been saved.
 */
export function followLayout(scope: angular.IScope, view: ViewModel, maySave: () => boolean) {
  const nodePositions$ = ObservableValue.withOptions<NodePositions>({}, { distinctUntilChanged: true });
  const branchColors$ = ObservableValue.withOptions<BranchColors>({}, { distinctUntilChanged: true });
  let unsaved: Changes = {};
  /** For nodes that the settings do not know. Gives way to what anybody saves. */
  let proposed: Pick<Changes, 'nodePositions' | 'branchColors'> = {};
  /** Not for what only places new nodes or zooms: undoing that would look like nothing. */
  let addToUndoStack = false;

  function read() {
    const { nodePositions, branchColors } = view.getSettings();
    nodePositions$.setValue({ ...proposed.nodePositions, ...pickBy<Point>(nodePositions, isOffset), ...unsaved.nodePositions });
    branchColors$.setValue({ ...proposed.branchColors, ...pickBy<string>(branchColors, isString), ...unsaved.branchColors });
  }

  async function save(transactionId?: string) {
    for (const timer of Object.values(timers)) timer.cancel();
    const sent = unsaved;
    const options = { addToUndoStack, transactionId };
    addToUndoStack = false;
    view.extendSettings({ ...sent, nodePositions: nodePositions$.getValue(), branchColors: branchColors$.getValue() });
    // The store reports a failed action.
    await view.save(options).catch(console.warn);
    // A reader's layout lasts as long as the view is open.
    if (!maySave()) return;
    unsaved = {
      nodePositions: omitBy(unsaved.nodePositions, (offset, uuid) => offset === sent.nodePositions?.[uuid]),
      branchColors: omitBy(unsaved.branchColors, (color, uuid) => color === sent.branchColors?.[uuid]),
      ...(unsaved.zoomFactor !== sent.zoomFactor && { zoomFactor: unsaved.zoomFactor }),
    };
  }
  function saveProposals() {
    const { nodePositions, branchColors } = view.getSettings();
    const missing = [
      ...difference(keys(proposed.nodePositions), keys(nodePositions)),
      ...difference(keys(proposed.branchColors), keys(branchColors)),
    ];
    if (missing.length > 0) void save();
  }
  const timers = {
    soon: debounce(() => save(), 100),
    whenIdle: debounce(() => save(), 500),
    afterOthers: debounce(saveProposals, TIME_FOR_OTHERS),
  };

  read();
  onScopeEnd(scope, view.onChange(read), ...Object.values(timers).map((timer) => timer.flush));

  function show({ nodePositions, branchColors, ...rest }: Changes) {
    unsaved = {
      ...unsaved,
      ...rest,
      nodePositions: { ...unsaved.nodePositions, ...nodePositions },
      branchColors: { ...unsaved.branchColors, ...branchColors },
    };
    read();
  }

  return {
    nodePositions$: nodePositions$.readOnly(),
    branchColors$: branchColors$.readOnly(),

    /** Shows the changes at once. `soon` is for what the map adds by itself, `whenIdle` for repeated input, such as a held key. */
    change(changes: Changes, when: 'now' | 'soon' | 'whenIdle') {
      addToUndoStack ||= when !== 'soon' && Boolean(changes.nodePositions ?? changes.branchColors);
      show(changes);
      void (when === 'now' ? save() : timers[when]());
    },

    /** Shows at once what new nodes need, and saves it unless somebody else does. */
    propose({ nodePositions, branchColors }: typeof proposed) {
      proposed = {
        nodePositions: { ...proposed.nodePositions, ...nodePositions },
        branchColors: { ...proposed.branchColors, ...branchColors },
      };
      read();
      timers.afterOthers();
    },

    /** One undo then takes back these changes with the others of the transaction. */
    changeInTransaction(changes: Changes, { transactionId }: Transaction) {
      addToUndoStack = true;
      show(changes);
      return save(transactionId);
    },

    /** Forgets the entries that have left the map. The next save carries that. */
    keepOnly(isKept: (uuid: Uuid) => boolean) {
      const keep = <Value>(values: Record<Uuid, Value>) => pickBy(values, (_value, uuid) => isKept(uuid));
      view.extendSettings({ nodePositions: keep(nodePositions$.getValue()), branchColors: keep(branchColors$.getValue()) });
    },
  };
}
