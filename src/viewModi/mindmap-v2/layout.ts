import { debounce, difference, every, isEmpty, isPlainObject, isString, keys, omitBy, pickBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Uuid } from '../../shared/records';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import type { Transaction } from '../../shell/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { BranchColors, NodePositions, Point } from './geometry';

/** Gives other clients time to save a position, since whoever has added a node may be about to do so, for example after being offline. */
const TIME_FOR_OTHERS = 2000;
/** Also prevents a damaged setting from making the canvas huge. */
const MAX_OFFSET = 1_000_000;
const isOffset = (value: Partial<Point> | null) =>
  [value?.x, value?.y].every((length) => typeof length === 'number' && Math.abs(length) <= MAX_OFFSET);

type Values<Value> = Readonly<Record<Uuid, Value>>;

const orEmpty = <Value>(values: Values<Value> | undefined): Values<Value> => (values && isPlainObject(values) ? values : {});

/** Copies the values only if necessary, since a map may have thousands of nodes. */
const keep = <Value>(values: Values<Value>, isKept: (value: Value, uuid: Uuid) => boolean): Values<Value> =>
  every(values, isKept) ? values : pickBy(values, isKept);

const combine = <Value>(proposed: Values<Value> = {}, stored: Values<Value>, unsaved: Values<Value> = {}): Values<Value> =>
  isEmpty(unsaved) && keys(proposed).every((uuid) => uuid in stored) ? stored : { ...proposed, ...stored, ...unsaved };

/** Shares equal offsets in place, because the view and its records use the same object. New nodes are on a grid, so many are equal. */
function saveMemory(nodePositions: Record<Uuid, unknown>) {
  makeValueSharing()([nodePositions]);
  // Removing a key makes the browser drop the object's hidden classes, of which there would be one for each number of keys.
  for (const [uuid, offset] of Object.entries(nodePositions).slice(0, 1)) {
    delete nodePositions[uuid];
    nodePositions[uuid] = offset;
  }
}

interface Changes {
  nodePositions?: NodePositions;
  branchColors?: BranchColors;
  zoomFactor?: number;
}

/**
 * Manages the offsets and colours in the view's settings. Every stored version of the view replaces its settings, including the echo of
 * an earlier save. So changes are kept here, on top of the settings, until they have been saved.
 */
export function followLayout(scope: angular.IScope, view: ViewModel, maySave: () => boolean) {
  const nodePositions$ = ObservableValue.withOptions<NodePositions>({}, { distinctUntilChanged: true });
  const branchColors$ = ObservableValue.withOptions<BranchColors>({}, { distinctUntilChanged: true });
  let latestStored: unknown;
  let unsaved: Changes = {};
  /** Values for nodes that the settings do not contain. Values saved by any client replace them. */
  let proposed: Pick<Changes, 'nodePositions' | 'branchColors'> = {};
  /** False for saves that only place new nodes or zoom, because undoing those would have no visible effect. */
  let addToUndoStack = false;

  /** Returns the settings with the values for new nodes. */
  function complete({ nodePositions, branchColors }: Changes = {}) {
    const stored = view.getSettings<Changes>();
    return {
      nodePositions: combine(proposed.nodePositions, keep(orEmpty(stored.nodePositions), isOffset), nodePositions),
      branchColors: combine(proposed.branchColors, keep(orEmpty(stored.branchColors), isString), branchColors),
    };
  }

  function read() {
    const stored = orEmpty(view.getSettings<Changes>().nodePositions);
    if (stored !== latestStored) saveMemory(stored);
    latestStored = stored;
    const { nodePositions, branchColors } = complete(unsaved);
    nodePositions$.setValue(nodePositions);
    branchColors$.setValue(branchColors);
  }

  async function saveProposals() {
    const { nodePositions, branchColors } = view.getSettings<Changes>();
    const missing = [
      ...difference(keys(proposed.nodePositions), keys(nodePositions)),
      ...difference(keys(proposed.branchColors), keys(branchColors)),
    ];
    if (missing.length === 0) return;
    view.extendSettings<Changes>(complete());
    await view.save({ addToUndoStack: false }).catch(console.warn);
  }

  async function save(transactionId?: string) {
    for (const timer of Object.values(timers)) timer.cancel();
    // Undo would remove the places of new nodes if they were a part of this change. `savePending` saves them before a transaction.
    if (addToUndoStack && !transactionId) void saveProposals();
    const sent = unsaved;
    const options = { addToUndoStack, transactionId };
    addToUndoStack = false;
    view.extendSettings<Changes>({ ...sent, nodePositions: nodePositions$.getValue(), branchColors: branchColors$.getValue() });
    // The store reports a failed action.
    await view.save(options).catch(console.warn);
    // Users without the right to save keep their layout as long as the view is open.
    if (!maySave()) return;
    unsaved = {
      nodePositions: omitBy(unsaved.nodePositions, (offset, uuid) => offset === sent.nodePositions?.[uuid]),
      branchColors: omitBy(unsaved.branchColors, (color, uuid) => color === sent.branchColors?.[uuid]),
      ...(unsaved.zoomFactor !== sent.zoomFactor && { zoomFactor: unsaved.zoomFactor }),
    };
  }
  const timers = {
    soon: debounce(() => save(), 100),
    whenIdle: debounce(() => save(), 500),
    afterOthers: debounce(saveProposals, TIME_FOR_OTHERS),
  };

  const savePending = () => Promise.all(Object.values(timers).map((timer) => timer.flush()));

  read();
  onScopeEnd(scope, view.onChange(read), savePending);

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

    /** Shows the changes at once. `soon` is for changes that the map makes by itself, `whenIdle` for repeated input such as a held key. */
    change(changes: Changes, when: 'now' | 'soon' | 'whenIdle') {
      addToUndoStack ||= when !== 'soon' && Boolean(changes.nodePositions ?? changes.branchColors);
      show(changes);
      void (when === 'now' ? save() : timers[when]());
    },

    /** Shows the values for new nodes at once, and saves them unless another client does. */
    propose({ nodePositions, branchColors }: typeof proposed) {
      proposed = {
        nodePositions: { ...proposed.nodePositions, ...nodePositions },
        branchColors: { ...proposed.branchColors, ...branchColors },
      };
      read();
      void timers.afterOthers();
    },

    /** To be called before a transaction: what is saved during one is sent after it, and would replace the places that it sets. */
    savePending,

    /** Saves the changes in the transaction, so that a single undo reverts them together with the others. */
    changeInTransaction(changes: Changes, { transactionId }: Transaction) {
      addToUndoStack = true;
      show(changes);
      return save(transactionId);
    },

    /** Removes the values of entries that have left the map. They are deleted with the next save. */
    keepOnly(isKept: (uuid: Uuid) => boolean) {
      const isThere = (_value: unknown, uuid: Uuid) => isKept(uuid);
      const nodePositions = keep(nodePositions$.getValue(), isThere);
      view.extendSettings<Changes>({ nodePositions, branchColors: keep(branchColors$.getValue(), isThere) });
    },
  };
}
