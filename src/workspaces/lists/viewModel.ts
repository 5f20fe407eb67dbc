import { cloneDeep, cloneDeepWith, isEmpty, isEqual, merge, omit, pick, pickBy } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { CODES, type ListElement, type View } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { shareNodePositions } from '../../shared/utils/views/shareNodePositions';
import type { ElementConfig, SaveOptions, ViewModelConstructor } from '../contracts';

const storedProperties = ['settings', 'name', 'description', 'isPublic'] as const;
type StoredValues = Partial<Pick<View, (typeof storedProperties)[number]>>;
type Settings = Record<string, any>;

/** The stored values, with those that were set here since `former` unless somebody else has changed the same one. */
function keepUnsaved<Values extends object>(former: Settings, mine: Settings, stored: Values): Values {
  const unsaved = pickBy(mine, (value, key) => !isEqual(value, former[key]) && isEqual((stored as Settings)[key], former[key]));
  return isEmpty(unsaved) ? stored : { ...stored, ...unsaved };
}

module('kelbro.models').factory(
  'ViewModel',
  inject(['$rootScope', 'TavrinStore', 'AuthenticationService', 'utils'], ($rootScope, TavrinStore, AuthenticationService, utils) => {
    /** Whether the user sees the list only because it is published. The server refuses such a user's changes to shared views. */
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

    /** Views also save on their own, which must not end in an error for somebody who only looks at them. */
    async function mayUpdateViewsOf(listId: number): Promise<boolean> {
      const { workspaceId } = await TavrinStore.list({ id: listId }).load();
      return TavrinStore.currentUser().hasPermissions({ listId, workspaceId, permissions: ['updateListViews'] });
    }

    class ViewModel {
      declare isPublic?: boolean;
      declare uuid: string;
      declare type: View['type'];
      declare listId?: number | null;
      declare workspaceId?: number | null;
      declare iconClassNames: string;
      declare settings: Settings;

      #savedValues: StoredValues = {};
      /** As received, or as really sent: a save does nothing while the user's right is not known. */
      #sentValues: StoredValues = {};
      /** As received, or as handed to the last save: what differs from it is not on its way to the server. */
      #settledValues: StoredValues = {};
      #runningSaves = 0;
      /** The check of the latest save. A later one must not overtake it: its settings would be taken back. */
      #lastCheck: Promise<unknown> = Promise.resolve();
      /** Arrived during a save, and may lack what that save stores. */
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
        const mine = pick(this as unknown as View, storedProperties);
        this.#takeOver(record);
        Object.assign(this, keepUnsaved(omit(former, 'settings'), omit(mine, 'settings'), omit(this.#savedValues, 'settings')));
        this.settings = keepUnsaved(former.settings ?? {}, mine.settings ?? {}, this.settings);
        this.triggerChange();
      }

      /** Without a copy of the places on a mind map, which are always replaced together. */
      #storedValues = (): StoredValues =>
        cloneDeepWith(pick(this as unknown as View, storedProperties), (value, key) => (key === 'nodePositions' ? value : undefined));

      /** The settings are shared with the record of the data store: changed ones are new objects. */
      #changeSettings(changed: Settings) {
        this.settings = { ...this.settings, ...changed };
        this.triggerChange();
      }

      getModel() {
        const { uuid, listId, workspaceId } = this;
        if (Number.isFinite(listId)) return TavrinStore.listView({ listId: listId as number, uuid });
        if (Number.isFinite(workspaceId)) return TavrinStore.workspaceView({ workspaceId: workspaceId as number, uuid });
        return TavrinStore.userView({ uuid });
      }

      getSettings() {
        return this.settings;
      }

      setSettings(settings: Settings) {
        this.settings = settings;
        this.triggerChange();
      }

      extendSettings(settings: Settings) {
        this.#changeSettings(settings);
      }

      getElementConfig(element: ListElement, defaultConfig?: ElementConfig): ElementConfig {
        if (!this.settings[element.uuid]) {
          if (defaultConfig) this.setElementConfig(element, defaultConfig);
          else this.setDefaultElementConfig(element);
        }
        return this.settings[element.uuid];
      }

      setElementConfig(element: ListElement, config: ElementConfig) {
        this.#changeSettings({ [element.uuid]: merge({}, this.settings[element.uuid], config) });
      }

      setDefaultElementConfig(element: ListElement) {
        // a gantt chart has room for the names and their nesting only
        const isHidden =
          this.type === CODES.viewTypes.GANTT &&
          !element.isPrimary &&
          TavrinStore.getEcMap()[element.elementcategory]?.name !== 'Subentries';
        this.#changeSettings({ [element.uuid]: { isHidden } });
      }

      setElementOrder(elements: readonly ListElement[]) {
        this.#changeSettings({ elementOrder: elements.map(({ uuid }) => uuid) });
      }

      getElementOrder() {
        return this.settings.elementOrder;
      }

      getVisibleElements(elements: readonly ListElement[]) {
        return elements.filter(({ uuid }) => !this.settings[uuid]?.isHidden);
      }

      setWidthOfElement(listElement: ListElement, width: string, shouldEmit?: boolean) {
        if (!this.settings[listElement.uuid]) this.setDefaultElementConfig(listElement);
        if (this.getWidthOfElement(listElement) === width) return;
        this.setElementConfig(listElement, { width });
        if (shouldEmit !== false) $rootScope.$emit('list-element-width-changed', { listElement });
      }

      getWidthOfElement(element: ListElement) {
        return this.settings[element.uuid]?.width;
      }

      async #mayStore(): Promise<boolean> {
        const { isPublic, listId } = this;
        if (!listId) return true;
        return !(isPublic && (await isVisitorOf(listId))) && mayUpdateViewsOf(listId);
      }

      async save({ formerSettings, ...options }: SaveOptions = {}) {
        const values = this.#storedValues();
        this.#settledValues = values;
        if (AuthenticationService.isGuest()) return this;
        const savedBefore = this.#savedValues;
        if (isEqual(values, savedBefore)) return this;

        // at once, so that a second save meanwhile sends nothing
        this.#savedValues = values;
        this.#runningSaves++;
        try {
          const check = Promise.all([this.#mayStore(), this.#lastCheck.catch(() => {})]);
          this.#lastCheck = check;
          const [mayStore] = await check;
          if (!mayStore) {
            if (this.#savedValues === values) this.#savedValues = savedBefore;
            return this;
          }
          const sentBefore = this.#sentValues;
          this.#sentValues = values;
          // The SDK may know of a change by somebody else that has not arrived here: these settings would seem to take it back.
          const formerValues = { settings: { ...sentBefore.settings, ...formerSettings } };
          // Somebody else may have renamed the view, or this page a moment ago.
          const changes = pickBy(values, (value, key) => key === 'settings' || !isEqual(value, (sentBefore as Settings)[key]));
          await TavrinStore.dispatch(this.getModel().update(changes), {
            ...((this.listId || this.workspaceId) && { formerValues }),
            ...options,
          });
        } catch (error) {
          // the next save tries again, unless something newer has been saved or has arrived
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
        return this.isPublic && this.listId && (await hasFieldRestrictionsIn(this.listId)) ? this : this.save();
      }

      reset() {
        // also what the saved view doesn't have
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

    return ViewModel as unknown as ViewModelConstructor;
  }),
);
