import { cloneDeep, cloneDeepWith, isEmpty, isEqual, omit, pick, pickBy } from 'lodash-es';
import { hasRight } from '../../binding/followRight';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { CODES, type ListElement, type View } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import { shareNodePositions } from '../../shared/utils/views/shareNodePositions';
import type { ElementConfig, SaveOptions, ViewSettings } from '../contracts';

const storedProperties = ['settings', 'name', 'description', 'isPublic'] as const;
type StoredValues = Partial<Pick<View, (typeof storedProperties)[number]>>;
type Settings = Record<string, unknown>;

/** Returns the stored values, with the changes made here since `former`, unless another user has changed the same value. */
function keepUnsaved<Values extends object>(former: Settings, mine: Settings, stored: Values): Values {
  const unsaved = pickBy(mine, (value, key) => !isEqual(value, former[key]) && isEqual((stored as Settings)[key], former[key]));
  return isEmpty(unsaved) ? stored : { ...stored, ...unsaved };
}

module('kelbro.models').factory(
  'ViewModel',
  inject(['$rootScope', 'TavrinStore', 'AuthenticationService', 'utils'], ($rootScope, TavrinStore, AuthenticationService, utils) => {
    /** Returns whether the user only sees the list because it is published. The server rejects their changes to shared views. */
    async function isVisitorOf(listId: number): Promise<boolean> {
      const { isPublic, visibility, workspaceId } = await TavrinStore.list({ id: listId }).load();
      if (!isPublic) return false;
      const accesses = await TavrinStore.accesses().load();
      return !accesses.some((access) => access.listId === listId || (visibility === 1 && access.workspaceId === workspaceId));
    }

    async function hasFieldRestrictionsIn(listId: number): Promise<boolean> {
      const accesses = await TavrinStore.accesses().load();
      return accesses.some((access) => access.listId === listId && access.elementRestrictions);
    }

    /** Views are also saved automatically, which must not cause an error for users who can only read them. */
    async function mayUpdateViewsOf(listId: number): Promise<boolean> {
      return hasRight(TavrinStore, await TavrinStore.list({ id: listId }).load(), 'updateListViews');
    }

    class ViewModel {
      declare id: number;
      declare uuid: string;
      declare shortId: string;
      declare type: View['type'];
      declare name: string;
      declare description: string | null;
      declare isPublic: boolean;
      declare sortOrder: number;
      declare created_at: string;
      declare updated_at: string;
      declare deprecated_at: string | null;
      declare listId?: number | null;
      declare workspaceId?: number | null;
      declare iconClassNames: string;
      declare settings: ViewSettings;

      #savedValues: StoredValues = {};
      /** The values as received or actually sent. A save sends nothing until the user's permissions are known. */
      #sentValues: StoredValues = {};
      /** The values as received or passed to the last save. Differences to them are not being saved yet. */
      #settledValues: StoredValues = {};
      #runningSaves = 0;
      /** The permission check of the latest save. A later save must not overtake it, or the earlier settings would overwrite its own. */
      #lastCheck: Promise<unknown> = Promise.resolve();
      /** A record that arrived during a save. It may lack the changes of that save. */
      #lateRecord: View | undefined;
      #unfollow: (() => void) | undefined;
      #changes = ChangeCallbackMixin({
        onFirstSubscription: () => {
          const follow = (record: View) => {
            if (this.#runningSaves > 0) this.#lateRecord = record;
            else this.#receive(record);
          };
          this.#unfollow = this.getModel().subscribe(follow, { catchUp: true });
        },
        onLastSubscriptionRemoved: () => this.#unfollow?.(),
      });

      constructor(record: Partial<View>) {
        this.#takeOver(record);
      }

      #takeOver(record: Partial<View>) {
        shareNodePositions(record, this);
        Object.assign(this, record);
        this.settings = record.settings ?? {};
        this.iconClassNames = utils.getIconClassNamesForViewType(this.type);
        this.#savedValues = this.#storedValues();
        this.#sentValues = this.#savedValues;
        this.#settledValues = this.#savedValues;
      }

      #receive(record: View) {
        const former = this.#settledValues;
        const mine = pick(this, storedProperties);
        this.#takeOver(record);
        Object.assign(this, keepUnsaved(omit(former, 'settings'), omit(mine, 'settings'), omit(this.#savedValues, 'settings')));
        this.settings = keepUnsaved(former.settings ?? {}, mine.settings ?? {}, this.settings);
        this.triggerChange();
      }

      /** Does not copy the positions on a mind map, which are always replaced as a whole. */
      #storedValues = (): StoredValues =>
        cloneDeepWith(pick(this, storedProperties), (value, key) => (key === 'nodePositions' ? value : undefined));

      /** Creates new objects for changed settings, because they are shared with the record in the data store. */
      #changeSettings(changed: object) {
        this.settings = { ...this.settings, ...changed };
        this.triggerChange();
      }

      getModel() {
        const { uuid, listId, workspaceId } = this;
        if (Number.isFinite(listId)) return TavrinStore.listView({ listId: listId as number, uuid });
        if (Number.isFinite(workspaceId)) return TavrinStore.workspaceView({ workspaceId: workspaceId as number, uuid });
        return TavrinStore.userView({ uuid });
      }

      getSettings<Settings extends object = ViewSettings>() {
        return this.settings as Settings;
      }

      setSettings(settings: ViewSettings) {
        this.settings = settings;
        this.triggerChange();
      }

      extendSettings<Settings extends object = ViewSettings>(settings: Partial<NoInfer<Settings>>) {
        this.#changeSettings(settings);
      }

      getElementConfig(element: ListElement, defaultConfig?: ElementConfig): ElementConfig {
        if (!readElementConfig(this.settings, element)) {
          if (defaultConfig) this.setElementConfig(element, defaultConfig);
          else this.setDefaultElementConfig(element);
        }
        return readElementConfig(this.settings, element)!;
      }

      setElementConfig(element: ListElement, config: ElementConfig) {
        const changed = { ...readElementConfig(this.settings, element), ...config };
        this.#changeSettings({ [element.uuid]: pickBy(changed, (value) => value !== undefined) });
      }

      setDefaultElementConfig(element: ListElement) {
        // a gantt chart only has space for the names and their nesting
        const isHidden =
          this.type === CODES.viewTypes.GANTT &&
          !element.isPrimary &&
          getElementCategoryName(element, TavrinStore.getEcMap()) !== 'Subentries';
        this.#changeSettings({ [element.uuid]: { isHidden } });
      }

      setElementOrder(elements: readonly ListElement[]) {
        this.#changeSettings({ elementOrder: elements.map(({ uuid }) => uuid) });
      }

      getElementOrder() {
        return this.settings.elementOrder;
      }

      getVisibleElements(elements: readonly ListElement[]) {
        return elements.filter((element) => !readElementConfig(this.settings, element)?.isHidden);
      }

      setWidthOfElement(listElement: ListElement, width: string, shouldEmit?: boolean) {
        if (!readElementConfig(this.settings, listElement)) this.setDefaultElementConfig(listElement);
        if (this.getWidthOfElement(listElement) === width) return;
        this.setElementConfig(listElement, { width });
        if (shouldEmit !== false) $rootScope.$emit('list-element-width-changed', { listElement });
      }

      getWidthOfElement(element: ListElement) {
        return readElementConfig(this.settings, element)?.width;
      }

      async #mayStore(): Promise<boolean> {
        const { isPublic, listId } = this;
        if (!listId) return true;
        return !(isPublic && (await isVisitorOf(listId))) && mayUpdateViewsOf(listId);
      }

      async save({ formerSettings, isPermitted, ...options }: SaveOptions = {}) {
        const values = this.#storedValues();
        this.#settledValues = values;
        if (AuthenticationService.isGuest()) return this;
        const savedBefore = this.#savedValues;
        if (isEqual(values, savedBefore)) return this;

        // set now, so that a second save in the meantime sends nothing
        this.#savedValues = values;
        this.#runningSaves++;
        try {
          const mayStoreNow = (isPermitted && TavrinStore.accessToken().hasEnded()) || this.#mayStore();
          const check = Promise.all([mayStoreNow, this.#lastCheck.catch(() => {})]);
          this.#lastCheck = check;
          const [mayStore] = await check;
          if (!mayStore) {
            if (this.#savedValues === values) this.#savedValues = savedBefore;
            return this;
          }
          const sentBefore = this.#sentValues;
          this.#sentValues = values;
          // The SDK may already have a change by another user that has not arrived here. Without the former values, it would be reverted.
          const formerValues = { settings: { ...sentBefore.settings, ...formerSettings } };
          // Only send other values if they have changed here, because another user may have renamed the view.
          const changes = pickBy(values, (value, key) => key === 'settings' || !isEqual(value, (sentBefore as Settings)[key]));
          await TavrinStore.dispatch(this.getModel().update(changes), {
            ...((this.listId || this.workspaceId) && { formerValues }),
            ...options,
          });
        } catch (error) {
          // the next save tries again, unless a newer version has been saved or received
          if (this.#savedValues === values) this.#savedValues = savedBefore;
          if (this.#sentValues === values) this.#sentValues = savedBefore;
          throw error;
        } finally {
          this.#runningSaves--;
          const record = this.#lateRecord;
          if (this.#runningSaves === 0 && record) {
            this.#lateRecord = undefined;
            this.#receive(record);
            $rootScope.$applyAsync();
          }
        }
        return this;
      }

      async saveRepairs() {
        if (AuthenticationService.isGuest()) return this;
        return this.isPublic && this.listId && (await hasFieldRestrictionsIn(this.listId)) ? this : this.save({ addToUndoStack: false });
      }

      reset() {
        // also delete properties that the saved view does not have
        for (const property of storedProperties) delete (this as StoredValues)[property];
        Object.assign(this, cloneDeep(this.#savedValues));
        this.triggerChange();
      }

      onChange(callback: () => void) {
        return this.#changes.onChange(callback);
      }

      triggerChange() {
        this.#changes.triggerChange();
      }
    }

    return ViewModel;
  }),
);
